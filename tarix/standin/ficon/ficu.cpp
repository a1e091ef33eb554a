/*
 * Reports whether the current switch is in FMS mode and notes port notices as events; when their
 * Call fails, both return its code.
 */
#include "tarix/ficu.h"

#include "tarix/standin/call.h"
#include "tarix/standin/ficon/ficon.h"

using namespace tarix;

int ficu_fmsmode_get()
{
    const Call call(__func__);
    // Without a current switch the result is 0, as with FMS mode off.
    return call.fails ? call.code : currentSwitch() && currentSwitch()->part<Ficon>().managed;
}

int ficu_PELK_notify_rule_triggered_action(const FicuPortNotice* notice)
{
    const Call call(__func__);
    std::string text = "ficu notice";
    for (const int field : {notice->type, notice->object, notice->reason, notice->port})
        text += ' ' + std::to_string(field);
    if (!call.fails)
        note(Event::Sent, text);
    return call.code;
}
