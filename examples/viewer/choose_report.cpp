/*
 * Asks for a report in a modal dialog that accepts only existing files, and answers a cancel with
 * an empty path.
 */
#include "viewer/choose_report.h"

#include "platform/window/file_dialog.h"

using namespace vr;

std::string chooseReport(CWnd* parent) {
  CFileDialog dialog(/*open=*/true, "rpt", "", OFN_FILEMUSTEXIST,
                     "Vantrel Reports (*.rpt)|*.rpt|All Files|*||", parent);
  return dialog.DoModal() == IDOK ? dialog.GetPathName() : "";
}
