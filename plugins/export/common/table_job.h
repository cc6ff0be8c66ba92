// A report as a table: a row for each record, of the fields that the details show. Without any there, a row
// for each of the innermost groups that show some; without these, one row of the report's own.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "plugins/export/common/record_job.h"

namespace vr {

// A field, or a text with fields in it.
struct TableColumn {
  const ExportReportObjectInfo* object;
  const ExportFieldInfo* field;  // null for a text
  ExportValueType type;
  bool isPicture;
  std::string name;  // as the field's heading, and unlike all others
};

class TableJob : public RecordJob {
 public:
  void finish() override;

 protected:
  enum class Pictures { LeaveOut, Include };
  explicit TableJob(const ExportReportInfo&, Pictures = Pictures::LeaveOut);

  const std::vector<TableColumn>& columns() const { return columns_; }

  // The values come in the order of the columns. The one of a field that does not show is null.
  virtual void writeValue(const TableColumn&, const ExportValue&) = 0;
  virtual void endRow() = 0;

 private:
  struct Part {  // the columns of a section
    const ExportSectionInfo* section;
    size_t first, end;
  };

  void takeColumns(ExportAreaKind, uint32_t level, Pictures);
  void takeObject(const ExportReportObjectInfo&, Pictures);
  void nameColumns();

  void showSection(const ExportAreaInfo&, const ExportSectionInfo&) final;
  void endGroup(uint32_t level) final;
  void endArea(const ExportAreaInfo&) final;
  void writeNullsUpTo(size_t column);
  void closeRow();

  std::vector<TableColumn> columns_;
  std::vector<Part> parts_;
  ExportAreaKind rowArea_ = ExportAreaKind::Details;  // the header, for groups and the report
  uint32_t rowLevel_ = 0;
  bool hasRow_ = false;
  size_t written_ = 0;  // columns of this row
};

// Turns the values of a table into text: plain, or as the report shows them.
class CellTexts {
 public:
  template <class Options>
  explicit CellTexts(const Options& options)
      : reportNumbers_(options.useReportNumberFormat != 0), reportDates_(options.useReportDateFormat != 0) {}

  // Holds until the next call.
  std::string_view textOf(const ExportJobInfo&, const TableColumn&, const ExportValue&);
  bool isPlain(ExportValueType) const;

 private:
  const bool reportNumbers_, reportDates_;
  std::string text_;
};

}  // namespace vr
