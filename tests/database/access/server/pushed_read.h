// A report's tables in a database of either kind, and what a request delivers of them.
#pragma once
#include "database/access/server/capabilities.h"
#include "database/access/server/push_down.h"
#include "support/linked_tables.h"
#include "support/sample_database.h"

namespace vr::pushed {

using Record = std::vector<ValueBytes>;

// "table.field"; a name without a dot is that of an SQL expression.
ReadRequest::Field field(std::string_view name);
std::vector<ReadRequest::Field> fields(std::string_view namesWithBlanks);

// Values are written as SQL writes them, without quotes. Null is "NULL".
ValueBytes valueOf(FieldType, std::string_view text);
std::string textOfValue(FieldType, const ValueBytes&);

struct Report : LinkedTables {
  void add(const SampleDatabase&, const std::string& alias, const std::string& location = {});
  FieldType typeOf(const ReadRequest::Field&) const;

  void describe(ReadRequest);
  bool can(SQLCapability);
  std::string statement();

  // The values of these fields in each record, followed by those of the summaries if groups come.
  std::vector<Record> read(const std::vector<ReadRequest::Field>&);
  TextRows readTexts(const std::vector<ReadRequest::Field>&);

  // Sends tables without links, and the user's parts, through a report's stream, and gives the password
  // again.
  void saveAndOpenAgain();

  ReadRequest request;
};

// Each pair is a value, "from..to" with both ends, "from<.<to" without them, or "" for null. An end may be
// missing. With a pattern kind, each is a pattern.
NamedFieldRanges rangesOn(const Report&, std::string_view name, const std::vector<std::string>& pairs,
                          bool positive = true, PatternKind = PatternKind::None);

std::string rootMessage();  // Of the thread's last error.

}  // namespace vr::pushed
