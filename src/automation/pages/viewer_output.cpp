/*
 * Prints or exports a view for viewers by way of the report's print job. Output and its dialog
 * settings go through one interface, and the settings are those of the report object, so a change
 * made here holds there too. OutputToWindow applies prompted values, runs the export and then
 * tells the connected window sinks how it ended.
 */
#include "automation/pages/viewer_output.h"

#include "automation/report/job.h"
#include "automation/report/report.h"
#include "report/document/report_document.h"

namespace vr {

// ---- Printing

CMReport& ViewerOutput::report() const {
  // The cast is unchecked and relies on the document's faces being a CMReport.
  return static_cast<CMReport&>(document()->GetFaces());
}

HRESULT ViewerOutput::Output(const std::string& view) {
  return jobOf(*this).Output(ViewFrom(view), IVantrelViewerOutput::iid);
}

HRESULT ViewerOutput::SetDialogParentWindow(Idle idle, int32_t window) {
  return report().SetDialogParentWindow(idle, uint32_t(window));
}
bool ViewerOutput::EnableParameterPrompting() const {
  return report().EnableParameterPrompting();
}
void ViewerOutput::SetEnableParameterPrompting(Idle idle, bool on) {
  report().SetEnableParameterPrompting(idle, on);
}
bool ViewerOutput::DisplayProgressDialog() const {
  return report().DisplayProgressDialog();
}
void ViewerOutput::SetDisplayProgressDialog(Idle idle, bool on) {
  report().SetDisplayProgressDialog(idle, on);
}

// ---- Exporting

HRESULT ViewerWindowOutput::OutputToWindow(const std::string& view, const PromptingInfo& prompting,
                                           int32_t window) {
  const ViewContext shown = ViewFrom(view);
  PrintExportJob& job = jobOf(*this);
  prompting.Apply(*document());
  // With 0 the job keeps the parent window it had. A failure here returns before the export, so no
  // sink is notified.
  if (window)
    if (const HRESULT h = job.SetDialogParentWindow(IVantrelViewerWindowOutput::iid, uint32_t(window));
        failed(h))
      return h;
  const HRESULT status = job.ExportView(shown, IVantrelViewerWindowOutput::iid);
  if (status == E_ACCESSDENIED) return status;  // Another run is under way, and this one has not begun.
  static_cast<void>(sinks_.notify<IVantrelViewerWindowSink>([&](IVantrelViewerWindowSink& sink) {
    // The sinks hear the state of the job, while the caller gets the status of the call. Any state
    // other than cancelled or failed counts as finished.
    switch (job.GetState()) {
      case vrPrintingCancelled: return sink.Cancelled();
      case vrPrintingFailed: return sink.Failed();
      default: return sink.Finished(0, 0);  // both reserved
    }
  }));
  return status;
}

}  // namespace vr
