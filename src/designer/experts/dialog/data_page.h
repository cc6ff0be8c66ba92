// "Data": the first page of the report expert, on which the user adds the report's tables. The first one
// makes the report.
#pragma once
#include <functional>

#include "designer/experts/report_expert_info.h"
#include "designer/experts/wizard_page_dialog.h"
#include "dialogs/report-expert.h"

namespace vr {

class DBDatabaseDefinition;

class VReportExpertDataPage : public VWizardPageDialog {
 public:
  VReportExpertDataPage(CWnd* expert, ReportExpertInfo& settings)
      : VWizardPageDialog(kTemplate, expert), settings_(settings) {}

  using enum expertDataPage::Id;

 private:
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  DBDatabaseDefinition& database() const;
  uint16_t countTables() const;
  std::string selectedTable() const;  // its alias; empty: none is selected
  void listTables(int selected);

  // Has tables added to the report, which is made first if there is none. Where that has filled a second
  // one, the expert goes on to the links, and the page is gone.
  void add(const std::function<ErrorCode()>& addTables);
  void addFromProject();
  void addFromEnvironment();
  void noteAdded(bool isFirst);
  void noteSources();
  void removeTable();

  ReportExpertInfo& settings_;
  bool hasProject_ = false;  // one with data environments
};

}  // namespace vr
