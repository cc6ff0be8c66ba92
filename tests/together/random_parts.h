// What stands in a random report beside its fields: texts, pictures, subreports, cross-tabs and charts.
#pragma once
#include <functional>

#include "chance.h"
#include "client/Report.h"
#include "support/sample_database.h"

namespace vr {

void addTable(const client::Report&, const SampleDatabase& shop, const char* name);
void addSales(const client::Report&, const SampleDatabase& shop);  // and their people
// Where an xBase file takes the place of one of the shop's tables, if there is one.
std::string fileBeside(const SampleDatabase& shop, const std::string& table);
// Where a dictionary shows the shop's tables. If it is there, reports read them through it.
std::string dictionaryBeside(const SampleDatabase& shop);

// Answers the command by which reports read one of the shop's tables, or "" where they read the table itself.
inline std::function<std::string(const std::string& table)> commandFor;

// The groups are columns of the report, from the outermost.
// Answers whether charts may lie upon texts.
bool addRandomParts(const client::Report&, const SampleDatabase& shop, const std::vector<std::string>& groups,
                    Chance&);

// Joins a table that has no match for most records, and totals a column of it.
void joinCapitals(const client::Report&, const SampleDatabase& shop, Chance&);

// Sorts the groups of a group's header by their first total, and may keep only some of them.
void rankGroups(const client::Area& header, Chance&);

}  // namespace vr
