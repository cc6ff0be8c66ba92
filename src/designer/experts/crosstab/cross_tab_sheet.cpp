/*
 * Runs a modal dialog with three tabs over one cross-tab description. Just one page exists at a
 * time: on a change of tab the shown page is asked to save, then destroyed, and the next one is
 * built from the shared grid_ and style_. OK therefore has to save just the shown page, as the
 * others were saved when the user left them.
 */
#include "designer/experts/crosstab/cross_tab_sheet.h"

#include "designer/experts/crosstab/fields_page.h"
#include "designer/experts/crosstab/style_page.h"
#include "dialogs/cross-tab.h"
#include "framework/app/message.h"
#include "platform/window/tab.h"
#include "text_ids.h"

namespace vr {
namespace {

class VCrossTabSheet : public QMDialog {
 public:
  VCrossTabSheet(CWnd* parent, RDReportDefinition& report, VCrossTabDescription& grid, int style)
      : QMDialog(kTemplate, parent), report_(report), grid_(grid), style_{style} {}

 private:
  using enum crossTabSheet::Id;
  // Stands in the order of the tabs in the control, as changeTab casts their index to this type.
  enum Tab { Fields, Style, Customize };

  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;

  VWizardPageDialog* makePage(Tab);
  void showPage(Tab);
  bool savePage();  // False: it refuses, and the user knows why.
  void changeTab();

  RDReportDefinition& report_;
  VCrossTabDescription& grid_;
  GridStyleChoice style_;
  Tab shown_ = Fields;
  VWizardPageDialog* page_ = nullptr;  // goes with its window
};

bool VCrossTabSheet::OnInitDialog() {
  auto& tabs = control<CTabCtrl>(kTabs);
  for (const uint32_t name : {textId::crossTabTab, textId::crossTabStyleTab, textId::customizeStyleTab})
    tabs.InsertItem(tabs.GetItemCount(), resourceText(name));
  tabs.SetCurSel(Fields);
  QMDialog::OnInitDialog();
  showPage(Fields);
  // False tells the dialog manager to leave the focus as it is.
  return false;
}

VWizardPageDialog* VCrossTabSheet::makePage(Tab tab) {
  if (tab == Fields) return new VCrossTabPage(this, report_, grid_);
  if (tab == Customize) return new VCrossTabLayoutPage(this, grid_, style_);
  auto* gallery = new VCrossTabGridFmtPage(this, style_);
  gallery->SetReportFromObject(&report_);
  gallery->SetCrossTabDescription(grid_);
  return gallery;
}

void VCrossTabSheet::showPage(Tab tab) {
  // The page goes with its window, so page_ dangles from here until it is set again below.
  if (page_) page_->DestroyWindow();
  shown_ = tab;
  page_ = makePage(tab);
  page_->CreateChild(this);
  PlaceOver(kTabs, *page_);
  page_->ShowWindow();
}

bool VCrossTabSheet::savePage() {
  // A page that refuses to be left is not asked to save.
  return page_->SendMessage(EXPERT_MSG_MAY_LEAVE) && page_->UpdateData(true);
}

void VCrossTabSheet::changeTab() {
  auto& tabs = control<CTabCtrl>(kTabs);
  const Tab chosen = Tab(tabs.GetCurSel());
  if (chosen == shown_) return;
  // The control shows the new tab already, so a refusal has to set it back. That sends no
  // TCN_SELCHANGE, so changeTab is not entered again.
  if (savePage())
    showPage(chosen);
  else
    tabs.SetCurSel(shown_);
}

intptr_t VCrossTabSheet::OnMessage(const Msg& m) {
  switch (m.key()) {
    case notify(kTabs, TCN_SELCHANGE): changeTab(); return 0;
    case EXPERT_MSG_ENABLE_FINISH: enable(IDOK, m.wParam); return 0;
  }
  return QMDialog::OnMessage(m);
}

void VCrossTabSheet::OnOK() {
  if (savePage()) QMDialog::OnOK();
}

}  // namespace

std::optional<VCrossTabDescription> RunCrossTabExpert(CWnd* parent, RDReportDefinition& report,
                                                      VCrossTabDescription grid, CrossTabOrigin origin) {
  const int style = origin == CrossTabOrigin::New ? 0 : kCustomGridStyle;
  // The sheet edits the parameter `grid` by reference. After a cancel the changes are dropped with
  // it, and the caller gets nothing.
  if (VCrossTabSheet(parent, report, grid, style).DoModal() != IDOK) return {};
  return grid;
}

}  // namespace vr
