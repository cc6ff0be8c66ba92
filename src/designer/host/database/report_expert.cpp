// How a new report begins, and the experts that change one as a whole.
#include "automation/report/file_failure.h"
#include "database/access/report_options.h"
#include "designer/database/import/data_report_import.h"
#include "designer/experts/build/build_report.h"
#include "designer/experts/dialog/run_expert.h"
#include "designer/experts/gallery/report_gallery.h"
#include "designer/host/report_design.h"
#include "designer/olap/expert/run_expert.h"
#include "framework/app/message.h"
#include "framework/choosers/preview_file_dialog.h"
#include "framework/options/options_store.h"
#include "platform/system/names.h"
#include "platform/window/message_box.h"
#include "report/commands/fields/experts.h"
#include "report/definition/report_definition.h"
#include "report/document/replace_report.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr One kMade = 0, kCancelled = 1;  // The host is told whether the user has cancelled.

// The experts of the gallery offer data files first, whatever the user's options say.
class FilesFirst {
 public:
  FilesFirst() : before_(std::exchange(GetNewReportOptions().DefaultDataType, 0)) {}
  FilesFirst(const FilesFirst&) = delete;
  ~FilesFirst() { GetNewReportOptions().DefaultDataType = before_; }

 private:
  const int16_t before_;
};

// Empty: the user has cancelled.
std::string askForReportFile(CWnd* parent) {
  const std::string filter = resourceText(textId::reportFiles) + resourceText(textId::reportFilePatterns);
  QMPreviewFileDialog dialog(/*open=*/true, "rpt", "", OFN_FILEMUSTEXIST | OFN_HIDEREADONLY, filter, parent);
  return dialog.DoModal() == IDOK ? dialog.GetPathName() : std::string();
}

// A design that ImportDataReportDesigner reads.
bool isForeignDesign(std::string_view path) {
  constexpr std::string_view kExtension = ".dsr";
  return path.size() > kExtension.size() &&
         equalNames(path.substr(path.size() - kExtension.size()), kExtension);
}

// What could be made stays, so a failure is only told.
void tellExpertFailure(CWnd* parent, ErrorCode failure) {
  std::string cause;
  static_cast<void>(QMMakeCurrentError(failure)->GetDescribedMessage(cause));
  QMMessageBox(parent, cause, resourceText(textId::reportExpertError), MB_OK | MB_ICONEXCLAMATION);
  QMClearError();
}

}  // namespace

Result<One> ReportDesign::reportExpert(Ready, HostWindow parent, IDispatch* data, const VARIANT& designers) {
  const HostDesigners host(designers, data);
  report().CreateStandardAreas();
  for (;;) {
    VReportGalleryDialog gallery(parent);
    if (gallery.DoModal() != IDOK || gallery.GetResult() == VReportGalleryDialog::kBlankReport)
      return kCancelled;
    requireReady();
    if (gallery.GetResult() != VReportGalleryDialog::kExistingReport)
      return makeByExpert(parent, gallery.GetResult(), host);
    const std::string path = askForReportFile(parent);
    if (path.empty()) continue;  // The gallery shows again.
    requireReady();
    const ErrorCode failure = isForeignDesign(path) ? ImportDataReportDesigner(object(), data, path)
                                                    : ReplaceReport(object(), path);
    if (QMIsUserCancelled(failure)) return failure;
    if (failure) return failureToOpen(path, failure).Raise(IDReport::iid);
    return kMade;
  }
}

Result<One> ReportDesign::makeByExpert(CWnd* parent, ExpertKind kind, const HostDesigners& host) {
  const FilesFirst order;
  ReportExpertInfo settings(&object());
  settings.host = host;
  report().GetPageMargins(settings.labelMargins);
  const bool isFinished = kind == ExpertKind::Olap ? RunOLAPGridExpert(parent, settings, {.makesGrid = true})
                                                   : RunReportExpert(parent, kind, settings);
  if (!isFinished) return kCancelled;
  requireReady();
  if (auto e = BuildExpertReport(object(), settings)) {
    tellExpertFailure(parent, e);
    return kMade;
  }
  report().SetPerformGroupingOnServer(GetDatabaseOptions().GroupingOnServer);
  static_cast<void>(
      report().FinishLoading());  // The tables may have parameters. What fails shows at the first run.
  return kMade;
}

// The last parameter is not used: the host's report designers are offered as subreports of a new report only.
Status ReportDesign::reenterReportExpert(Ready, HostWindow parent, IDispatch* components, const VARIANT&) {
  const Status result = submit<ReportExpertCommand>(parent, ComPtr<IDispatch>(components));
  return result.error ? unlessCancelled(result.error) : result;
}

Status ReportDesign::styleExpert(Ready, HostWindow parent) {
  const Status result = submit<StyleExpertCommand>(parent);
  return result.error ? unlessCancelled(result.error) : result;
}

}  // namespace vr
