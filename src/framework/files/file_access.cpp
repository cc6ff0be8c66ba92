#include "framework/files/file_access.h"

#include <fcntl.h>

#include <cerrno>

#include "framework/base/error.h"
#include "platform/storage/data_file.h"

namespace vr {
namespace {

// Opening waits for nobody, should the path be that of a pipe, and takes no terminal for the process.
template <class Work>  // bool (int descriptor)
ErrorCode withFile(const std::string& path, Work work) {
  int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY);
  if (descriptor < 0)
    return QMSetError(errno == ENOENT || errno == ENOTDIR ? error::fileNotFound : error::accessDenied);
  DataFile file(descriptor);
  return work(descriptor) ? ErrorCode() : QMSetError(error::accessDenied);
}

}  // namespace

ErrorCode FileAccessKeeper::Capture(const std::string& path) {
  rights_.reset();
  return withFile(path, [&](int descriptor) { return (rights_ = FileRights::of(descriptor)).has_value(); });
}

ErrorCode FileAccessKeeper::Restore(const std::string& path) const {
  if (!rights_) return 0;
  return withFile(path, [&](int descriptor) { return rights_->giveTo(descriptor); });
}

}  // namespace vr
