// The designer's search settings and what was searched last.
#pragma once
#include "framework/base/object.h"

namespace vr {

class RecentStringList : public QMObject {
 public:
  void Add(std::string text) {  // the oldest goes when there are too many
    strings.Add(std::move(text));
    if (strings.GetSize() > kMost) strings.RemoveAt(0);
  }
  static constexpr int32_t kMost = 16;
  bool matchCase = false, wholeWord = false, searchDown = true;
  QMStringArray strings;
};

}  // namespace vr
