// Application-server records as lines of comma-separated values.
#pragma once

#include <cstdint>

extern "C" {

struct CsvWriter;

enum CsvField { CSV_PORT_ID, CSV_APPLICATION_ID, CSV_ENTITY_ID, CSV_ENTITY_NAME, CSV_FIELDS };

CsvWriter* csvOpen(uint16_t textSize, uint16_t lineSize); // NULL on failure
[[nodiscard]] int csvWriteHeader(CsvWriter*);

// -1: the line or the text would be too long.
[[nodiscard]] int csvWriteLine(CsvWriter*, const char* const fields[CSV_FIELDS]);

const char* csvText(const CsvWriter*);
void csvClose(CsvWriter*);

} // extern "C"
