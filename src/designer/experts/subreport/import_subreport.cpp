/*
 * Opens a report file as a subreport of a container and holds it while no object of the container
 * shows it. askForSubreportFile makes the holder and runs the sheet; its OK button calls
 * importSubreport, which opens the file, puts the result into the holder and gives it a free name.
 * The holder remembers the container's modified state from when it was made, and puts it back when
 * it destroys an unplaced subreport.
 */
#include "designer/experts/subreport/import_subreport.h"

#include "designer/format/objects/hyperlink_page.h"
#include "dialogs/format-pages.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/document/summary_info.h"
#include "platform/storage/storage.h"
#include "platform/system/file.h"
#include "platform/window/message_box.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/document/reimport.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint32_t kSubreportsNotImported = 17226;  // the id of its text

// The first that is not empty counts: the report's own name, the title in its summary, the name of
// the file.
std::string nameInReport(RDReportDocument& subreport, const std::string& path) {
  if (!subreport.GetReportName().empty()) return subreport.GetReportName();
  const SummaryInfo* summary = subreport.GetSummaryInfo();
  const std::string title = summary ? summary->GetTitle() : "";
  return title.empty() ? fileNameOf(path) : title;
}

// Subreports of the report in the file are gone once it is a subreport itself.
bool hasSubreports(const std::string& path) {
  // A file that cannot be opened or listed here counts as having none, so the message is just left
  // out.
  ComPtr<IStorage> file;
  std::vector<StorageStat> elements;
  return succeeded(StgOpenStorage(path, STGM_READ | STGM_TRANSACTED | STGM_SHARE_DENY_NONE, file)) &&
         succeeded(file->Elements(elements)) && std::ranges::any_of(elements, [](const StorageStat& element) {
           return element.isStorage && element.name.starts_with("Subdocument ");
         });
}

}  // namespace

UnplacedSubreport::UnplacedSubreport(RDReportDocument& container)
    : container_(container),
      wasModified_(container.IsModified()),
      modificationDate_(container.modificationDate) {}

// Looked up anew by its number each time, so no pointer is kept that could outlive the subreport.
RDReportDocument* UnplacedSubreport::get() const {
  return subreport_ ? container_.FindSubreportById(*subreport_) : nullptr;
}

// Replaces what is held. The one before is destroyed only if it is another one and no object shows
// it. Once placed it is part of the report, and the container's modified state is left alone too.
void UnplacedSubreport::Set(RDReportDocument* subreport) {
  RDReportDocument* before = get();
  if (before && before != subreport &&
      !FindSubreportObjectForDocument(*container_.GetReportDefinition(), *before)) {
    container_.DestroySubdocument(*before);
    container_.SetModified(wasModified_, ModificationDate::Keep);
    container_.modificationDate = modificationDate_;
  }
  subreport_.reset();
  if (subreport) subreport_ = subreport->GetSubdocumentNumber();
}

ErrorCode importSubreport(RDReportDocument& container, const std::string& path, UnplacedSubreport& opened,
                          std::string name) {
  // Done first, so the holder is empty if the opening fails.
  opened.Set(nullptr);
  RDReportDocument* subreport = nullptr;
  if (auto e = OpenAsSubreport(container, path, subreport)) return e;
  opened.Set(subreport);
  subreport->SetReportName(
      FreeSubreportName(*subreport, name.empty() ? nameInReport(*subreport, path) : name));
  if (hasSubreports(path))
    applicationMessageBox(resourceText(kSubreportsNotImported), MB_OK | MB_ICONINFORMATION);
  return 0;
}

// ---- The sheet that asks for a file

namespace {

// The sheet has the page for hyperlinks, on which only the choice of a report file can be used.
class SubreportFileSheet : public VHyperlinkSheet {
 public:
  SubreportFileSheet(CWnd* parent, RDReportDocument& container, UnplacedSubreport& opened)
      : VHyperlinkSheet(uint16_t(textId::formatHyperlink), container, parent),
        container_(container),
        opened_(opened) {}

 private:
  intptr_t OnMessage(const Msg& m) override {
    // Checked whenever the sheet is idle, so the button follows the typing, and also a file that
    // appears or goes.
    if (m.id == WM_KICKIDLE) enable(IDOK, isFile(fileEdit().GetWindowText()));
    return VHyperlinkSheet::OnMessage(m);
  }
  void OnOK() override {
    const std::string path = fileEdit().GetWindowText();
    if (isFile(path)) {
      const ErrorCode failure = importSubreport(container_, path, opened_, fileNameOf(path));
      if (!failure) return VHyperlinkSheet::OnOK();
      // After a dosError, opening the file has already shown a message.
      if (failure != error::dosError) QMReportError(failure, this);
    }
    // Reached when the path is no file or the import failed: the sheet stays open for another
    // path.
    fileEdit().SetFocus();
  }
  static bool isFile(const std::string& path) {
    const std::optional<FileStatus> status = fileStatus(path);
    return status && !status->isFolder;
  }
  CWnd& fileEdit() const { return *GetActivePage()->GetDlgItem(hyperlinkPage::kText); }

  RDReportDocument& container_;
  UnplacedSubreport& opened_;
};

}  // namespace

std::unique_ptr<UnplacedSubreport> askForSubreportFile(CWnd* parent, RDReportDocument& container) {
  auto opened = std::make_unique<UnplacedSubreport>(container);
  if (SubreportFileSheet(parent, container, *opened).DoModal() != IDOK) return nullptr;
  return opened;
}

}  // namespace vr
