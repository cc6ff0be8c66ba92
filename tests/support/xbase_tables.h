// xBase tables for tests, written and read by programs that are not ours (python3-dbf and python3-dbfread).
//
//   writeXBaseTable(folder / "people.dbf", {"ID N(4,0); NAME C(20); BORN D", {"1|Zoë|1990-02-28",
//   "2|Al|NULL"}});
//
// A row is its values with "|" between them: numbers with a point, "true" and "false", "2024-02-29",
// "2024-02-29 13:05:00", binary memos in hexadecimal, and NULL.
#pragma once
#include <string>
#include <string_view>
#include <vector>

struct XBaseTable {
  // Only "vfp" knows columns that are marked "null". They must stand first: the writer numbers their bits
  // as the format does only there. In other columns NULL leaves the value blank, or the memo empty.
  std::string columns;
  std::vector<std::string> rows;
  std::string dialect = "db3";  // Or "fp" for FoxPro, or "vfp" for Visual FoxPro.
  std::string codePage = "cp1252";
  std::vector<int> deletedRows;  // Their positions, from 0.
};

// Also writes the memo file, if the table has memos. Throws when the program fails.
void writeXBaseTable(const std::string& path, const XBaseTable&);
// The head of an index file, which is all that a driver reads to know its keys: "NAME+ID".
void writeXBaseIndex(const std::string& path, std::string_view keys);

// The rows that are not deleted, each ended by a line feed. Numbers have 15 digits at most. The reader does
// not know the bits for null.
std::string xbaseRowsOf(const std::string& path);
