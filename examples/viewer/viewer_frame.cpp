/*
 * Connects the report's views with the window around them: titles go to the caption, news to the
 * status bar. Messages and keys are offered to the views first, and the frame handles what they
 * leave.
 */
#include "viewer/viewer_frame.h"

#include "viewer/log_on.h"
#include "viewer/window_size.h"

using namespace vr;

bool ViewerFrame::OnInitDialog() {
  SetWindowText("Viewer");  // until there is a page
  views_.Create(*this);
  views_.onPage = [this](const std::string& title) {
    SetWindowText(title);
  };
  status_.CreateEx(0, status_.windowClass(), "", WS_CHILD | WS_VISIBLE, {}, this, kStatus);
  DockControlBar(status_, DockSide::Bottom);
  views_.onNews = [this](const std::string& news) {
    status_.SetPaneText(0, news);
  };
  const client::Report report(report_.as<IReport>());
  // The callbacks must be in place before Open, which may already need them.
  views_.beforeOpen = [report] {
    return logOnToRead(report);
  };
  views_.beforeRefresh = [report] {
    return logOn(report);
  };
  SetClient(views_.pages());
  openCentered(*this, {1000, 900});
  views_.pages().SetFocus();
  ShowWindow(SW_SHOW);  // The report may read for a while.
  views_.Open(report_.get(), parameterValues_);
  // The focus was set above, so the dialog must not choose a control itself.
  return false;
}

intptr_t ViewerFrame::OnMessage(const Msg& m) {
  // An answer of 0 is an answer too; only an empty optional goes on to the frame.
  if (const auto answer = views_.Answer(m)) return *answer;
  return CFrameWnd::OnMessage(m);
}

void ViewerFrame::OnCancel() {
  views_.StopReading();
  CFrameWnd::OnCancel();
}

bool ViewerFrame::PreTranslateMessage(const Msg& m) {
  return views_.TranslateKey(m) || CFrameWnd::PreTranslateMessage(m);
}
