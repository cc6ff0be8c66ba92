// A new report over the tables of generateOrders, the settings of its expert, and what it prints. What fails
// here throws.
//
//   ExpertReport report(ExpertKind::Standard);
//   report.choose({"Customers.Name", "Orders.Quantity"});
//   report.addGroup("Customers.Country", {{"Orders.Quantity"}});
//   report.build();
//   CHECK(report.printedWords().contains("Chile"));
#pragma once
#include <initializer_list>
#include <map>
#include <optional>

#include "designer/experts/build/build_report.h"
#include "designer/experts/report_expert_info.h"
#include "report/definition/report_definition.h"
#include "support/folder.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/test_report.h"

namespace vr {

class ExpertReport {
 public:
  struct Total {
    const char* field;
    VRSummaryType operation = vrSTSum;
    VRSortDirection sort = GroupWizardSortItem::kNotSorted;
  };

  explicit ExpertReport(ExpertKind, int orders = 60);

  RDReportDocument& document() const { return *document_; }
  RDReportDefinition& definition() const { return *document_->GetReportDefinition(); }
  RDSection& section(AreaKind, bool header = true) const;
  RDFieldDefinition& field(std::string_view name) const;

  ReportExpertInfo& settings() { return *settings_; }
  void enterAgain();  // The settings are those of the report as it is now.
  void checkSameWhenBuiltAgain();
  void choose(std::initializer_list<const char*> fields);
  GroupWizardInfo& addGroup(const char* field, std::initializer_list<Total> totals = {});
  void addChart(
      uint16_t place = 0);  // of the totals; in the report's header, or in that of a group from 1 on
  void build();
  // The words of each line. Headings that stand on each page count once, page numbers not at all.
  std::string print();
  // Where the words of the first page begin, in twips from the paper's corner.
  std::map<std::string, Point> printedPlaces();
  // Each object with its text or field, by section and place.
  std::string layout() const;
  // The first column of each row as a line.
  std::string select(const std::string& sql);

  TestFolder folder;
  SqliteDatabase database;

 private:
  Kept<RDReportDocument> document_;
  std::optional<ReportExpertInfo> settings_;
};

}  // namespace vr
