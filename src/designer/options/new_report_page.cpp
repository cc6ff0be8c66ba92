/*
 * Connects the controls of a page to copies of three groups of options, and fills a list with the
 * mail destinations that the export libraries offer. The destinations are collected as the dialog
 * opens, and stay in destinations_ beside the list. A choice there is looked up by its name and
 * written to the page's copy of the export options. SaveOptions brings the copies back, and acts
 * on the export directory too if the report directory has changed.
 */
#include "designer/options/new_report_page.h"

#include "dialogs/new-report-options.h"
#include "framework/base/text.h"
#include "output/export/library_manager.h"
#include "platform/window/controls.h"
#include "platform/window/wait_cursor.h"

namespace vr {

namespace new_report_page {
using namespace format_rows;

using enum newReportPage::Id;
constexpr std::string_view kDiskLibrary = "k7tdisk";  // It writes files, and sends no mail.

constexpr FormatRow<NewReportOptions> kNewReportRows[] = {
    text<&NewReportOptions::ReportDirectory>(kReportDirectory)};
constexpr FormatRow<NewObjectOptions> kNewObjectRows[] = {
    check<&NewObjectOptions::ReimportSubrptsOnFileOpen>(kReimportSubrptsOnFileOpen)};

std::string lowered(std::string name) {
  QMString::MakeLower(name);
  return name;
}
}  // namespace new_report_page

// The export options have no rows, so no control is bound to them: chooseDestination changes the
// copy itself, and Merge alone brings it back. The reference stays valid, since the base holds
// each copy by a pointer.
VNewReportOptionsPage::VNewReportOptionsPage()
    : OptionsPage(new_report_page::kTemplate), exports_(AddOptions(GetExportOptions)) {
  AddOptions(GetNewReportOptions, new_report_page::kNewReportRows);
  AddOptions(GetNewObjectOptions, new_report_page::kNewObjectRows);
}

void VNewReportOptionsPage::SaveOptions() {
  // This has to be a copy of the text, as the base call below may change the option itself.
  const std::string before = GetNewReportOptions().ReportDirectory;
  OptionsPage::SaveOptions();
  if (GetNewReportOptions().ReportDirectory != before) SetExportDirectory("");
}

std::vector<VNewReportOptionsPage::Destination> VNewReportOptionsPage::findDestinations() {
  const CWaitCursor waiting;
  std::vector<Destination> found;
  if (ExportDllManager::ScanExportDlls()) return found;  // Without libraries there is nothing to choose.
  for (const auto& library : ExportDllManager::GetDestinationLibraries()) {
    // Library names are compared in lower case throughout, so a saved MailDestDLL is found
    // whatever its case.
    const std::string name = new_report_page::lowered(library->GetBaseName());
    if (name == new_report_page::kDiskLibrary) continue;
    for (const ExportDestination& one : ExportDllManager::GetDestinations(library))
      found.push_back({one.GetName(), name, int32_t(one.GetId())});
  }
  return found;
}

bool VNewReportOptionsPage::OnInitDialog() {
  using namespace new_report_page;
  destinations_ = findDestinations();
  auto& list = control<CComboBox>(kMailDestination);
  for (const Destination& one : destinations_) {
    // In a sorted list the new row need not be the position in destinations_, so the answer of
    // AddString is used.
    const int row = list.AddString(one.name);
    if (one.library == lowered(exports_.MailDestDLL) && one.type == exports_.MailDestType)
      list.SetCurSel(row);
  }
  return OptionsPage::OnInitDialog();
}

intptr_t VNewReportOptionsPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(new_report_page::kMailDestination, CBN_SELCHANGE): chooseDestination(); return 0;
    case command(new_report_page::kBrowse): BrowseForFolder(new_report_page::kReportDirectory); return 0;
  }
  return OptionsPage::OnMessage(m);
}

// Of several libraries with a destination of this name, the last one counts; within a library, the first.
void VNewReportOptionsPage::chooseDestination() {
  const std::string name = text(new_report_page::kMailDestination);
  const Destination* chosen = nullptr;
  // If library a offers "Mail" twice and b once, the second of a is skipped, as a is chosen
  // already, and that of b then replaces the first.
  for (const Destination& one : destinations_)
    if (one.name == name && (!chosen || chosen->library != one.library)) chosen = &one;
  if (!chosen) return;
  exports_.MailDestDLL = chosen->library;
  exports_.MailDestType = chosen->type;
}

}  // namespace vr
