// What a benchmark that draws begins with: the toolkit without a screen, and a folder that is gone
// afterwards.
#pragma once
#include <QGuiApplication>
#include <string>
#include <string_view>

#include "support/folder.h"

class DrawingBench {
 public:
  DrawingBench(int& argc, char** argv) : application_(argc, argv) {}
  std::string operator/(std::string_view name) const { return folder_ / name; }

 private:
  const bool isOffscreen_ = qputenv("QT_QPA_PLATFORM", "offscreen");  // before the toolkit starts
  QGuiApplication application_;
  const TestFolder folder_;
};
