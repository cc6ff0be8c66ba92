// Shows a report:  viewer FILE
#include <cstdio>

#include "client/Application.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "viewer/proposed_values.h"
#include "viewer/viewer_frame.h"

using namespace vr::client;

int main(int argc, char** argv) try {
  if (argc != 2) {
    fputs("usage: viewer FILE\n", stderr);
    return 2;
  }
  // A copy: others can save the file meanwhile.
  const Report report = Application::create().OpenReport(argv[1], vr::vrOpenReportByTempCopy);
  ViewerFrame(report.get(), proposedValues(report)).DoModal();
} catch (const std::exception& e) {
  fprintf(stderr, "viewer: %s\n", e.what());
  if (vr::hasDisplay()) vr::MessageBox(nullptr, e.what(), "Viewer", vr::MB_ICONEXCLAMATION);
  return 1;
}
