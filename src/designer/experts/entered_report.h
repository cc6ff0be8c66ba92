// What the pages of an expert change in a report at once, as it was when the expert began: its tables with
// their links and indexes, its fields with their headings and members, and its title, which the expert for a
// subreport shares. Formulas change by commands, which are undone.
#pragma once
#include "database/access/connection_record.h"
#include "framework/base/date.h"
#include "platform/base/types.h"
#include "report/fields/database_field.h"

namespace vr {

class RDReportDefinition;

class EnteredReport {
 public:
  explicit EnteredReport(RDReportDefinition&);
  EnteredReport(const EnteredReport&) = delete;
  // Puts all of it back, unless it is to be kept. Also removes the tables and fields that have come since;
  // none of these is in use any more.
  ~EnteredReport();
  void Keep() { keeps_ = true; }
  bool HasOtherLinks() const;  // than when the expert began
  bool HasChanged() const;     // Something would be put back.

 private:
  struct Table {
    const DBTableRecord* record;
    std::vector<DBIndexRecord> indexes;
    uint16_t generatedIndexCount;
    Rect place;  // in the diagram
  };
  struct Field {
    FieldReference field;
    std::string name, heading;
    std::vector<OlapMember> members;  // of a cube's column, which shows only these
  };
  void undoCommands() const;
  void restoreFields() const;
  void restoreTables() const;

  RDReportDefinition& report_;
  const bool wasModified_;
  const DateTime modificationDate_;
  const std::string title_;
  const int commandsBefore_;
  bool keeps_ = false;
  std::vector<Table> tables_;
  DBLinkList links_;
  std::vector<Field> fields_;
};

}  // namespace vr
