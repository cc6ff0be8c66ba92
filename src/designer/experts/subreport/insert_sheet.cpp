#include "designer/experts/subreport/insert_sheet.h"

#include "designer/experts/report_expert_info.h"
#include "framework/app/message.h"
#include "framework/document/history.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "platform/window/message_box.h"
#include "platform/window/tab.h"
#include "report/bands/layout_edits.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_object.h"
#include "text_ids.h"

namespace vr {

// ---- The tabs

CTabCtrl& SubreportTabs::tabs() const {
  return dynamic_cast<CTabCtrl&>(*dialog_.GetDlgItem(kTabs));
}

void SubreportTabs::Setup() {
  tabs().InsertItem(Source, resourceText(textId::subreportSourceTab));
  tabs().InsertItem(Link, resourceText(textId::subreportLinkTab));
  tabs().SetCurSel(Source);
  source_.CreateChild(&dialog_);
  dialog_.PlaceOver(kTabs, source_);
  source_.ShowWindow();
}

void SubreportTabs::ChangeTab() {
  const bool toLinks = tabs().GetCurSel() == Link;
  if (toLinks == bool(links_)) return;
  if (toLinks && !source_.ValidateSource()) {
    tabs().SetCurSel(Source);
    return;
  }
  if (toLinks) {
    links_ = std::make_unique<VSubreportLinksPage>(
        VSubreportLinksPage::kTab, &dialog_, *choice_.container.GetReportDefinition(), choice_.GetLinks());
    links_->CreateChild(&dialog_);
    dialog_.PlaceOver(kTabs, *links_);
  } else {
    links_ = nullptr;
  }
  source_.ShowWindow(toLinks ? SW_HIDE : SW_SHOW);
  if (links_)
    links_->ShowWindow();
  else
    source_.FocusSource();
}

bool SubreportTabs::Apply() {
  source_.UpdateData(true);
  if (!source_.ValidateSource()) return false;
  choice_.Finish();
  if (choice_.source == SubreportSource::Designer)
    applicationMessageBox(resourceText(textId::eventCodeNotImported), MB_OK | MB_ICONINFORMATION, &dialog_);
  return true;
}

// ---- The dialog

bool VInsertSubreportSheet::OnInitDialog() {
  QMDialog::OnInitDialog();
  tabs_.GetSourcePage().onChange = [this] {
    UpdateControls();
  };
  tabs_.Setup();
  tabs_.GetSourcePage().FocusSource();
  return false;
}

intptr_t VInsertSubreportSheet::OnMessage(const Msg& m) {
  if (m.key() != notify(SubreportTabs::kTabs, TCN_SELCHANGE)) return QMDialog::OnMessage(m);
  tabs_.ChangeTab();
  return 0;
}

void VInsertSubreportSheet::OnOK() {
  if (tabs_.Apply()) QMDialog::OnOK();
}

// ---- The expert's page

VInsertSubreportPage::VInsertSubreportPage(CWnd* expert, ReportExpertInfo& settings)
    : VWizardPageDialog(kTemplate, expert),
      settings_(settings),
      tabs_(*this, *settings.subreport, &settings.subreportPlace) {}

bool VInsertSubreportPage::OnInitDialog() {
  const bool focusFree = VWizardPageDialog::OnInitDialog();
  tabs_.GetSourcePage().onChange = [this] {
    SendWizardCommand(GetParent(),
                      tabs_.GetSourcePage().IsComplete() && (settings_.snapshot || settings_.IsComplete()));
  };
  tabs_.Setup();
  return focusFree;
}

intptr_t VInsertSubreportPage::OnMessage(const Msg& m) {
  if (m.key() != notify(SubreportTabs::kTabs, TCN_SELCHANGE)) return VWizardPageDialog::OnMessage(m);
  tabs_.ChangeTab();
  return 0;
}

// A page without a subreport can be left too.
bool VInsertSubreportPage::OnMayLeave() {
  tabs_.GetSourcePage().UpdateData(true);
  if (tabs_.GetSourcePage().IsComplete()) return tabs_.Apply();
  settings_.subreport->Discard();
  return true;
}

// ---- The insertion

ErrorCode PlaceSubreport(RDSection& section, Point at, const RDReportDocument& subreport,
                         InsertSubreportCommand::Shown shown) {
  constexpr int32_t kDistance = 40, kWidth = 8640, kHeight = 720;  // twips
  RDReportDefinition& report = *section.GetReportDefinition();
  const LogicalFont* font = GetNewObjectFont(*report.GetFontManager(), NewObjectFontSlot::Field);
  if (!font) return QMSetError(error::memoryFull);
  // What is wider than its object would be cut.
  const int32_t width = std::max(kWidth, GetContentWidth(*subreport.GetReportDefinition()));
  const Point corner{at.x + kDistance, at.y + kDistance};
  return report.GetDocument()->ConfirmAndSubmitCommand(std::make_unique<InsertSubreportCommand>(
      *report.GetDocument(), section, Rect{corner.x, corner.y, corner.x + width, corner.y + kHeight},
      subreport, font->GetKey(), shown));
}

ErrorCode InsertSubreport(CWnd* parent, RDSection& section, Point at, const HostDesigners& host) {
  RDReportDefinition& report = *section.GetReportDefinition();
  RDReportDocument& document = *report.GetDocument();
  if (document.IsSubreport()) return QMSetError(error::invalidSection);
  SubreportChoice choice(document, host);
  if (VInsertSubreportSheet(parent, choice).DoModal() != IDOK) return 0;

  const RDReportDocument& subreport = *choice.GetSubreportDocument();
  using Shown = InsertSubreportCommand::Shown;
  if (auto e = PlaceSubreport(section, at, subreport, choice.onDemand ? Shown::OnDemand : Shown::InPlace))
    return e;

  RDSubreportObject* object = FindSubreportObjectForDocument(report, subreport);
  if (!object) return QMSetError(error::notSupported);
  if (auto e = document.ConfirmAndSubmitCommand(choice.TakeLinksCommand(*object))) {
    const QMErrorInfoPtr cause = QMMakeCurrentError(e);
    static_cast<void>(RemoveObject(report, *object));
    return QMSetCurrentError(cause);
  }
  // It empties the history, so that the insertion cannot be undone.
  return document.SubmitCommand(std::make_unique<HistoryBarrierCommand>(document));
}

}  // namespace vr
