/*
 * Gathers the alerts of a report and, by recursion, of its subreports as texts, and shows those
 * that are new in one box. An alert is known by its text alone: equal texts from two subreports
 * count once, while a changed message is news.
 */
#include "viewer/raised_alerts.h"

#include "client/ReportAlert.h"
#include "client/ReportAlertInstance.h"
#include "client/ReportAlertInstances.h"
#include "client/ReportAlerts.h"
#include "platform/window/message_box.h"
#include "platform/window/modal.h"
#include "viewer/subreports.h"

using namespace vr;

// "Late: 3 orders wait for more than a week."
static std::set<std::string> alertsOf(const client::Report& report) {
  std::set<std::string> all;
  for (const client::ReportAlert& alert : report.ReportAlerts())
    for (const client::ReportAlertInstance& raised : alert.AlertInstances()) {
      const std::string message = raised.AlertMessage();
      all.insert(message.empty() ? alert.Name() : alert.Name() + ": " + message);
    }
  for (const client::SubreportObject& subreport : subreportsOf(report))
    all.merge(alertsOf(subreport.OpenSubreport()));
  return all;
}

void RaisedAlerts::Tell(CWnd& window, const client::Report& report) try {
  if (!report || hasModalDialogEnded()) return;  // The window is closing.
  std::string news;
  // alertsOf is done before the first text is marked as told. If it throws, none is lost for the
  // next call.
  for (const std::string& alert : alertsOf(report))
    if (told_.insert(alert).second) news += (news.empty() ? "" : "\n") + alert;
  // The texts are in told_ before the box opens, so a call made while it is open does not repeat
  // them.
  if (!news.empty()) MessageBox(&window, news, "Report Alerts", MB_ICONINFORMATION);
} catch (const client::Failure&) {  // such as while another view is printed; the next run tells them
}
