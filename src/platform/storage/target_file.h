// The file that a root storage stands for. It is never written in place: each commit makes a new whole file,
// which then takes the name. Whoever has the old one open keeps reading the old one.
#pragma once
#include <functional>

#include "platform/storage/data_file.h"
#include "platform/system/share_lock.h"

struct stat;  // the system's

namespace vr {

class TargetFile {
 public:
  using Write = std::function<void(DataFile&)>;

  // mode: STGM_*. Symbolic links are followed; failures are thrown.
  static std::unique_ptr<TargetFile> open(const std::string& path, uint32_t mode);
  // Answers null if the name is taken.
  static std::unique_ptr<TargetFile> createNew(const std::string& path, uint32_t mode, const Write&);

  const std::shared_ptr<DataFile>& file() const { return file_; }
  const std::string& path() const { return path_; }
  const std::string& folder() const { return folder_; }
  bool isAt(const std::string& path) const;  // under this name, or through links to it
  bool isCurrent() const;                    // nobody replaced or changed it since it was opened or committed
  void replace(const Write&, bool onlyIfCurrent);
  void remove();

 private:
  class Turn;
  struct Stamp {
    uint64_t device = 0, number = 0;
    int64_t size = 0, seconds = 0, nanoseconds = 0;
    bool operator==(const Stamp&) const = default;
  };

  TargetFile(std::string path, uint32_t mode);
  void take(std::shared_ptr<DataFile>, ShareLock);
  static Stamp stampOf(const struct ::stat&);

  std::string path_, folder_;
  uint32_t mode_;
  std::shared_ptr<DataFile> file_;
  ShareLock lock_;  // Declared after file_, so that it is released before the file is closed.
  Stamp stamp_;
};

}  // namespace vr
