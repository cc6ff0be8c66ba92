// How viewers have a view printed or exported, after the user was asked.
#pragma once
#include "automation/pages/viewer_request.h"
#include "model/IVantrelViewerWindowSink.h"
#include "served/IVantrelViewerOutput.h"
#include "served/IVantrelViewerOutput2.h"
#include "served/IVantrelViewerWindowOutput.h"

namespace vr {

class CMReport;

class ViewerOutput : public Faces<ViewerOutput, ViewerBody, IVantrelViewerOutput, IVantrelViewerOutput2> {
 public:
  using Faces::Faces;
  HRESULT Output(const std::string& view);  // prints it
  // The remaining members are those of the report.
  HRESULT SetDialogParentWindow(Idle, int32_t window);
  bool EnableParameterPrompting() const;
  void SetEnableParameterPrompting(Idle, bool);
  bool DisplayProgressDialog() const;
  void SetDisplayProgressDialog(Idle, bool);

 private:
  CMReport& report() const;
};

class ViewerWindowOutput : public Faces<ViewerWindowOutput, ViewerBody, IVantrelViewerWindowOutput> {
 public:
  ViewerWindowOutput(RDReportDocument& report, CConnectionPoint& sinks) : Faces(report), sinks_(sinks) {}
  // Exports the view. The window is the parent of the dialogs, if it is not 0.
  HRESULT OutputToWindow(const std::string& view, const PromptingInfo&, int32_t window);
  // The interface has these members too, but they do nothing.
  void SetDialogParentWindow(int32_t) {}
  Variant State() const { return {}; }
  void SetState(const VARIANT&) {}
  int32_t Progress() const { return 0; }
  void SetProgress(int32_t) {}

 private:
  CConnectionPoint& sinks_;
};

}  // namespace vr
