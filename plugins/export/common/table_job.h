// A report as a table: a row for each record, of the fields that the details show. Without any there, a row
// for each of the innermost groups that show some; without these, one row of the report's own. Each row
// begins with what pages say of the groups around it. The rows of a cross-tab stand between them, or before
// the row of the group or report in which it lies.
#pragma once
#include <functional>
#include <optional>
#include <set>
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
  std::string name;         // as the field's heading, and unlike all others
  bool isPeriod = false;    // the name of a group for each month, or longer: its first day says too much
  bool isInFooter = false;  // of a group, which comes after the group's rows
};

// "Amount", "Amount 2". Databases take names that differ only in letter case for the same.
std::string uniqueColumnName(std::string name, std::set<std::string>& taken,
                             size_t mostBytes = std::string::npos);

// Outlives the callback that lent it.
class KeptValue {
 public:
  explicit KeptValue(const ExportValue& value) : value_(value) {
    if (value.text) bytes_.assign(value.text, value.length);
    if (value.bytes) bytes_.assign(static_cast<const char*>(value.bytes), value.length);
  }
  const ExportValue& get() {
    if (value_.text) value_.text = bytes_.c_str();
    if (value_.bytes) value_.bytes = bytes_.data();
    return value_;
  }

 private:
  ExportValue value_;
  std::string bytes_;  // of a text or a picture
};

class TableJob : public RecordJob {
 public:
  void finish() override;

 protected:
  enum class Pictures { LeaveOut, Include };
  explicit TableJob(const ExportReportInfo&, Pictures = Pictures::LeaveOut);

  const std::vector<TableColumn>& columns() const { return columns_; }

  // The values come in the order of the columns. The one of a field that does not show is null. Those of a
  // cross-tab have columns of their own, without a name; where nothing stands these have no object.
  virtual void writeValue(const TableColumn&, const ExportValue&) = 0;
  virtual void endRow() = 0;

  bool hasGrids() const { return !grids_.empty(); }
  virtual void writeGrid(const ExportReportObjectInfo&);

 private:
  using ColumnTest = std::function<bool(const TableColumn&)>;

  struct Part {  // the columns of a section
    const ExportSectionInfo* section;
    size_t first, end;
  };

  struct Grid {
    const ExportSectionInfo* section;
    const ExportReportObjectInfo* object;
  };

  void takeGrids();
  void takeColumns(ExportAreaKind, uint32_t level, const ColumnTest&,
                   bool (*takesSection)(const ExportSectionFormat&) = mayShow);
  std::optional<TableColumn> columnOf(const ExportReportObjectInfo&) const;
  void takeGroupColumns();
  void nameColumns();
  void putInFront(size_t firstColumn);

  void showSection(const ExportAreaInfo&, const ExportSectionInfo&) final;
  void writePart(const ExportSectionInfo&);
  const ExportValue& valueOfGroup(size_t column);
  void endGroup(uint32_t level) final;
  void beginArea(const ExportAreaInfo&) final;
  void endArea(const ExportAreaInfo&) final;
  // A row stands for a record, or says what needs none.
  bool showsWithoutRecords(const ExportSectionInfo&) final { return isConstant_; }
  void addValue(const TableColumn&, const ExportValue&);
  void addValuesUpTo(size_t column);
  void closeRow();

  std::vector<TableColumn> columns_;
  std::vector<Part> parts_;
  std::vector<KeptValue> groupValues_;  // of the first columns, from the headers around this row
  ExportAreaKind rowArea_ = ExportAreaKind::Details;  // the header, for groups and the report
  uint32_t rowLevel_ = 0;
  bool isConstant_ = false;  // No column needs the database, so there is a row even without records.
  bool hasRow_ = false;
  size_t written_ = 0;  // columns of this row

  std::vector<Grid> grids_;
  std::vector<const ExportReportObjectInfo*> waiting_;  // cross-tabs of the current area
  // What a row has so far, if cross-tabs may come before it is complete.
  std::vector<std::pair<const TableColumn*, KeptValue>> kept_;
};

// Turns the values of a table into text: plain, or as the report shows them. Periods are called as there.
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
