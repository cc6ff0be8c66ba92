/*
 * Turns an errno value into one of the causes of CFileException. Several errors share a cause, so
 * the way back to the errno is lost: ENOSPC, EDQUOT and EFBIG all become diskFull.
 */
#include "platform/base/error.h"

#include <cerrno>

namespace vr {

int CFileException::causeOf(int osError) {
  switch (osError) {
    case 0: return none;
    case ENOENT: return fileNotFound;
    case ENOTDIR:
    case ENAMETOOLONG:
    case ELOOP: return badPath;
    case EMFILE:
    case ENFILE: return tooManyOpenFiles;
    // Not only missing rights: EISDIR, a directory opened for writing, and EEXIST end here too.
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR:
    case EEXIST:
    case ETXTBSY: return accessDenied;
    case EBADF: return invalidFile;
    case EINVAL:
    case ESPIPE: return badSeek;
    case EIO: return hardIO;
    case EAGAIN: return lockViolation;
    case EBUSY: return sharingViolation;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return diskFull;
  }
  // Reached by each errno without a case above, so an unfamiliar error is never reported as none.
  return genericException;
}

}  // namespace vr
