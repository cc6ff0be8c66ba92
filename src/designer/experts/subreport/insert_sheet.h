// Insert Subreport: what a new subreport is made of, and which fields of the report feed it.
#pragma once
#include "designer/experts/subreport/source_page.h"
#include "designer/experts/wizard_page_dialog.h"
#include "dialogs/insert-subreport.h"
#include "report/commands/objects/insert_commands.h"

namespace vr {

class CTabCtrl;
class RDSection;
class ReportExpertInfo;

// The tabs "Subreport" and "Link", over the tab control of a dialog.
class SubreportTabs {
 public:
  SubreportTabs(QMDialog& dialog, SubreportChoice& choice, SubreportPlace* place = nullptr)
      : dialog_(dialog), choice_(choice), source_(&dialog, choice, place) {}

  using enum insertSubreportSheet::Id;
  VSubreportSourcePage& GetSourcePage() { return source_; }
  void Setup();  // when the dialog opens
  // Shows the tab that the user has chosen, or goes back to the one before.
  void ChangeTab();
  bool Apply();  // False: the dialog stays open, and the user knows why.

 private:
  enum Tab { Source, Link };
  CTabCtrl& tabs() const;

  QMDialog& dialog_;
  SubreportChoice& choice_;
  VSubreportSourcePage source_;
  std::unique_ptr<VSubreportLinksPage> links_;  // only while it is shown
};

class VInsertSubreportSheet : public QMDialog {
 public:
  VInsertSubreportSheet(CWnd* parent, SubreportChoice& choice)
      : QMDialog(kTemplate, parent), tabs_(*this, choice) {}

 private:
  using enum insertSubreportSheet::Id;
  bool OnInitDialog() override;
  void UpdateControls() override { enable(IDOK, tabs_.GetSourcePage().IsComplete()); }
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;

  SubreportTabs tabs_;
};

// The same as a page of the report expert, whose settings keep the choice and the place. The expert places
// the subreport when it finishes.
class VInsertSubreportPage : public VWizardPageDialog {
 public:
  VInsertSubreportPage(CWnd* expert, ReportExpertInfo& settings);  // The settings have a subreport's choice.

 private:
  using enum insertSubreportPage::Id;
  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;
  bool OnMayLeave() override;

  ReportExpertInfo& settings_;
  SubreportTabs tabs_;
};

// Places a subreport that no object shows yet a little below and beside this point of the section.
ErrorCode PlaceSubreport(RDSection&, Point, const RDReportDocument& subreport, InsertSubreportCommand::Shown);

// Lets the user insert a subreport, with its links, at this point of the section. Neither can be undone.
// After a failure the report is as it was.
ErrorCode InsertSubreport(CWnd* parent, RDSection&, Point, const HostDesigners& = {});

}  // namespace vr
