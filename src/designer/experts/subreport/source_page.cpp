/*
 * Lets the user choose whether a new subreport comes from a designer of the host, from a report
 * file or from the report expert. The page keeps no values of its own: its controls are exchanged
 * with the SubreportChoice, and the section with the SubreportPlace, if there is one. Each change
 * in a control is stored at once, and IsComplete and ValidateSource judge what is stored.
 * IsComplete opens nothing, while ValidateSource opens the report and tells the user what is
 * wrong.
 */
#include "designer/experts/subreport/source_page.h"

#include "designer/database/environment/host_project.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/choosers/preview_file_dialog.h"
#include "platform/base/enum_size.h"
#include "platform/system/file.h"
#include "platform/window/message_box.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {

VSubreportSourcePage::VSubreportSourcePage(CWnd* parent, SubreportChoice& choice, SubreportPlace* place)
    : QMDialog(place ? uint16_t(kTemplate) : uint16_t(kPage), parent), choice_(choice), place_(place) {}

bool VSubreportSourcePage::OnInitDialog() {
  for (const ComPtr<IDispatch>& designer : choice_.host.designers) {
    std::string name;
    // A designer whose name can't be read still gets a row. The row number is the index in
    // host.designers, so leaving one out would shift those after it.
    static_cast<void>(DispatchGetProperty(designer.get(), "Name", name));
    control<CComboBox>(kDesigners).AddString(name);
  }
  if (place_)
    for (const std::string& name : place_->GetSectionNames()) control<CComboBox>(kSection).AddString(name);
  return QMDialog::OnInitDialog();
}

void VSubreportSourcePage::DoDataExchange(CDataExchange& x) {
  constexpr int kLongestName = 256;
  DDX_Radio(x, choice_.source, kSources);
  DDX_CBIndex(x, kDesigners, choice_.designer);
  DDX_Text(x, kFile, choice_.file);
  DDX_Text(x, kName, choice_.name, kLongestName);
  DDX_Check(x, kOnDemand, choice_.onDemand);
  if (place_) {
    // Without a section, as when the subreport stands in one of the page's areas, the list gets -1
    // and shows no selection. That -1 is not stored either, so the place stays as it is.
    const std::optional<size_t> before = place_->GetSection();
    int section = before ? int(*before) : -1;
    DDX_CBIndex(x, kSection, section);
    if (x.save && section >= 0) place_->SetSection(size_t(section));
  }
  // This trims the stored texts, not the controls, so a leading space stays in the field while the
  // user types.
  QMString::TrimLeftSpaces(choice_.file);
  QMString::TrimLeftSpaces(choice_.name);
}

void VSubreportSourcePage::UpdateControls() {
  const SubreportSource source = choice_.source;
  enable(kFromDesigner, !choice_.host.designers.empty());
  enable(kFromFile, !choice_.IsPlaced());
  enable({kDesigners, kDesignerLabel}, source == SubreportSource::Designer);
  enable({kFile, kFileLabel, kBrowse}, source == SubreportSource::File);
  enable({kName, kNameLabel}, source == SubreportSource::Created);
  // The expert needs a name first, as TakeCreated gives it to the new report.
  enable(kExpert, source == SubreportSource::Created && !choice_.name.empty());
  if (onChange) onChange();
}

intptr_t VSubreportSourcePage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kFromDesigner):
    case command(kFromFile):
    case command(kCreate):
      UpdateData(true);
      // The links are compared with the subreport of the present source, so the new source must be
      // stored before.
      choice_.ForgetOtherLinks();
      UpdateControls();  // A disabled field would not take the focus.
      FocusSource();
      return 0;
    case command(kDesigners, CBN_SELCHANGE):
    case command(kSection, CBN_SELCHANGE):
    case command(kFile, EN_CHANGE):
    case command(kName, EN_CHANGE):
    case command(kOnDemand): UpdateData(true); return 0;
    case command(kBrowse): browse(); return 0;
    case command(kExpert): runExpert(); return 0;
  }
  return QMDialog::OnMessage(m);
}

void VSubreportSourcePage::FocusSource() {
  constexpr uint16_t kFields[] = {kDesigners, kFile, kName};  // in the order of the sources
  // This checks the number of fields, not their order: a new source needs its field at the index
  // of its enum value.
  static_assert(std::size(kFields) == enumSize<SubreportSource>());
  control(kFields[size_t(choice_.source)]).SetFocus();
}

// ---- Whether there is a subreport

bool VSubreportSourcePage::IsComplete() const {
  // A designer counts as complete unread; whether its report can be opened shows in
  // ValidateSource. A file that is open already counts even when it has gone from the disk.
  switch (choice_.source) {
    case SubreportSource::Designer: return true;
    case SubreportSource::File:
      return choice_.IsOpen() || (!choice_.file.empty() && fileExists(choice_.file));
    case SubreportSource::Created: return !choice_.name.empty() && choice_.GetSubreportDocument();
  }
  return false;
}

// The result is false in every case, so that a check can end in `|| refuse(...)`.
bool VSubreportSourcePage::refuse(uint32_t textId, uint16_t focus, const std::string& argument) {
  applicationMessageBox(QMFormatMessage(textId, argument).value_or(""), MB_OK | MB_ICONEXCLAMATION, this);
  control(focus).SetFocus();
  return false;
}

bool VSubreportSourcePage::ValidateSource() {
  // A created subreport is not opened here: the expert must have handed it over already.
  if (choice_.source == SubreportSource::Created)
    return ValidateName() && (choice_.GetSubreportDocument() || refuse(textId::subreportNotCreated, kExpert));
  const bool fromFile = choice_.source == SubreportSource::File;
  if (fromFile && choice_.file.empty()) return refuse(textId::reportFileMissing, kFile);
  // Open returns 0 for success, hence the negation.
  return !choice_.Open() || refuse(textId::cannotOpenReportFile, fromFile ? kFile : kDesigners);
}

bool VSubreportSourcePage::ValidateName() {
  if (choice_.name.empty()) return refuse(textId::reportNameMissing, kName);
  return !choice_.container.FindSubreportByName(choice_.name, choice_.GetSubreportDocument()) ||
         refuse(textId::subreportNameUsed, kName, choice_.name);
}

// ---- The buttons

void VSubreportSourcePage::browse() {
  QMPreviewFileDialog dialog(/*open=*/true, {}, {}, OFN_FILEMUSTEXIST | OFN_HIDEREADONLY,
                             resourceText(textId::openReportFilter), this);
  if (dialog.DoModal() != IDOK) return;
  choice_.file = dialog.GetPathName();
  // This writes all controls anew. Nothing typed is lost, since each change was stored when it was
  // made.
  UpdateData(false);
  control(kFile).SetFocus();
}

void VSubreportSourcePage::runExpert() {
  // A missing or used name stops here, before the expert opens.
  if (!ValidateName()) return;
  if (auto e = runSubreportExpert(this, choice_)) QMReportError(e, this);
}

}  // namespace vr
