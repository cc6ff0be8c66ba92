// A file may be written in one folder and delivered to another. While this lives, documents that the thread
// saves note from there where their databases and the sources of their links lie.
#pragma once
#include <string>
#include <utility>

#include "framework/base/path.h"

namespace vr {

class QMFinalFolder {
 public:
  explicit QMFinalFolder(std::string folder) : folder_(std::move(folder)) {}  // empty: nobody knows it
  ~QMFinalFolder() { current_ = before_; }
  QMFinalFolder(const QMFinalFolder&) = delete;
  static std::string Of(const std::string& path) { return current_ ? current_->folder_ : folderOf(path); }

 private:
  static inline thread_local const QMFinalFolder* current_ = nullptr;
  const std::string folder_;
  const QMFinalFolder* const before_ = std::exchange(current_, this);
};

}  // namespace vr
