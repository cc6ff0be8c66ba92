#include "platform/system/file_rights.h"

#include <linux/limits.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>

namespace vr {
namespace {

constexpr const char* kAccessList = "system.posix_acl_access";

bool hasNoList() {
  return errno == ENODATA || errno == ENOTSUP;
}

}  // namespace

template <class ReadList>  // ssize_t (void* to, size_t size)
std::optional<FileRights> FileRights::with(const struct stat& status, ReadList readList) {
  FileRights rights;
  rights.mode_ = status.st_mode & 07777;
  rights.owner_ = status.st_uid;
  rights.group_ = status.st_gid;
  std::string list(XATTR_SIZE_MAX, '\0');
  ssize_t size = readList(list.data(), list.size());
  if (size < 0 && !hasNoList()) return {};
  if (size > 0) rights.accessList_ = list.substr(0, size_t(size));
  return rights;
}

std::optional<FileRights> FileRights::of(int descriptor) {
  struct stat status;
  if (fstat(descriptor, &status)) return {};
  return with(status, [=](void* to, size_t size) { return fgetxattr(descriptor, kAccessList, to, size); });
}

std::optional<FileRights> FileRights::of(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status)) return {};
  return with(status, [&](void* to, size_t size) { return getxattr(path.c_str(), kAccessList, to, size); });
}

bool FileRights::giveTo(int descriptor) const {
  mode_t mode = mode_;
  if (fchown(descriptor, owner_, group_) && fchown(descriptor, uid_t(-1), group_))
    mode &= ~mode_t(S_IRWXG | S_ISUID | S_ISGID);  // another group must not inherit what this one could do
  // A new file may have got a list from its folder. The mode comes last: it limits what a list allows.
  int result = accessList_.empty()
                   ? fremovexattr(descriptor, kAccessList)
                   : fsetxattr(descriptor, kAccessList, accessList_.data(), accessList_.size(), 0);
  if ((!result || hasNoList()) && !fchmod(descriptor, mode)) return true;
  // Some network drives refuse all changes, and show their files alike.
  const int failure = errno;
  if (of(descriptor) == *this) return true;
  errno = failure;
  return false;
}

}  // namespace vr
