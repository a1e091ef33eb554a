#include "tarix/appsrv.h"

#include <string>

#include "tarix/standin/call.h"

using namespace tarix;

struct CsvWriter {
    size_t textSize;
    size_t lineSize;
    std::string text;
};

CsvWriter* csvOpen(uint16_t textSize, uint16_t lineSize)
{
    const Call call(__func__);
    return call.fails ? nullptr : new CsvWriter{textSize, lineSize, {}};
}

int csvWriteHeader(CsvWriter* writer)
{
    const char* const names[CSV_FIELDS] = {"Port Id", "Application Id", "Entity Id", "Entity Name"};
    return csvWriteLine(writer, names);
}

int csvWriteLine(CsvWriter* writer, const char* const fields[CSV_FIELDS])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::string line;
    for (int i = 0; i < CSV_FIELDS; i++)
        line += std::string(i ? "," : "") + fields[i];
    line += '\n';
    if (line.size() > writer->lineSize || writer->text.size() + line.size() > writer->textSize)
        return -1;
    writer->text += line;
    return 0;
}

const char* csvText(const CsvWriter* writer)
{
    return writer->text.c_str();
}

void csvClose(CsvWriter* writer)
{
    delete writer;
}
