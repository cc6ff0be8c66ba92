// The viewer's window: the report's pages with their bars, and a status bar.
#pragma once
#include "platform/window/status_bar.h"
#include "viewer/report_views.h"

// Keeps the report and its parameter values from construction until OnInitDialog opens them in the
// views.
class ViewerFrame : public vr::CFrameWnd {
 public:
  static constexpr uint16_t kFrame = 1000;
  static constexpr uint16_t kStatus = 999;
  using enum ReportViews::Id;

  explicit ViewerFrame(vr::IUnknown* report, const vr::client::Value& parameterValues = {})
      : CFrameWnd(kFrame), report_(report), parameterValues_(parameterValues) {}

  bool PreTranslateMessage(const vr::Msg&) override;

 protected:
  bool OnInitDialog() override;
  intptr_t OnMessage(const vr::Msg&) override;
  void OnCancel() override;

 private:
  const vr::ComPtr<vr::IUnknown> report_;
  const vr::client::Value parameterValues_;
  // The constructor of the views only stores the reference to this frame. Their windows need an
  // existing parent, so they are made later, in OnInitDialog.
  ReportViews views_{*this};
  vr::CStatusBar status_;
};
