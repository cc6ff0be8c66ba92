// A report over orders that goes through its file, with its data. What fails here throws.
//
//   KeptReport report(2500);
//   const std::string pages = report.pages(), path = report.save();
//   report.emptyDatabase();
//   CHECK(KeptReport(path).pages() == pages);
//
// It shows the city and the amount of each order. Orders have ids from 1; every third has a note, and every
// seventh no amount.
#pragma once
#include <functional>

#include "platform/storage/storage.h"
#include "report/sources/data_source_base.h"
#include "support/folder.h"
#include "support/page_words.h"
#include "support/test_report.h"

namespace vr {

class KeptReport : public TestReport {
 public:
  struct Bare {};  // It has no tables yet, and shows nothing.

  explicit KeptReport(int orders = 20);
  explicit KeptReport(Bare);
  explicit KeptReport(const std::string& path);
  explicit KeptReport(ComPtr<IStorage> ofHost);

  // ---- Its design
  void show(RDSection&, RDFieldDefinition&);
  void show(std::string_view name) { show(details(), field(name)); }
  void showTotal(uint16_t level);
  void sortBy(std::string_view name, VRSortDirection = vrAscendingOrder);
  void select(const std::string& condition);
  void setFormula(std::string_view name, std::string text);

  void readRecords(DataSourceUse&);  // all records, which are kept while somebody holds the data source
  std::string pages();
  void emptyDatabase();
  // As a copy, in one place.
  std::string save(FileFormat = FileFormat::Current, bool withTotals = true);
  ComPtr<IStorage> saveForHost();
  // Opens it from each form of its file, with its data and without the database.
  void forEachSavedForm(const std::function<void(KeptReport& opened, const std::string& form)>&);

  TestFolder folder;
  PageWords words;

 private:
  void takeParameters();
  Ref<DSReportParameters> parameters_;  // A report is saved with the data for those that somebody holds.
};

}  // namespace vr
