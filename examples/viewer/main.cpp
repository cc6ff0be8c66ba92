// Shows a report, or asks for one:  viewer [FILE]
#include <cstdio>

#include "client/Application.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "viewer/choose_report.h"
#include "viewer/proposed_values.h"
#include "viewer/viewer_frame.h"

using namespace vr::client;

int main(int argc, char** argv) try {
  // Without a file the user must be asked, which takes a display; so "viewer" alone is a usage
  // error only where there is none.
  if (argc > 2 || (argc < 2 && !vr::hasDisplay())) {
    fputs("usage: viewer [FILE]\n", stderr);
    return 2;
  }
  const Application application = Application::create();
  const std::string path = argc == 2 ? argv[1] : chooseReport();
  // A cancelled dialog ends the program with 0, like a success.
  if (path.empty()) return 0;
  // A copy: others can save the file meanwhile.
  const Report report = application.OpenReport(path, vr::vrOpenReportByTempCopy);
  ViewerFrame(report.get(), proposedValues(report)).DoModal();
} catch (const std::exception& e) {
  // The handler belongs to the whole of main, so the report and the application are already
  // released here.
  fprintf(stderr, "viewer: %s\n", e.what());
  if (vr::hasDisplay()) vr::MessageBox(nullptr, e.what(), "Viewer", vr::MB_ICONEXCLAMATION);
  return 1;
}
