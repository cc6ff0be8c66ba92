// Shows a report:  viewer FILE
#include <cstdio>

#include "client/Application.h"
#include "client/Report.h"
#include "viewer/viewer_frame.h"

int main(int argc, char** argv) try {
  if (argc != 2) {
    fputs("usage: viewer FILE\n", stderr);
    return 2;
  }
  const vr::client::Report report = vr::client::Application::create().OpenReport(argv[1]);
  ViewerFrame(report.get()).DoModal();
} catch (const std::exception& e) {
  fprintf(stderr, "viewer: %s\n", e.what());
  return 1;
}
