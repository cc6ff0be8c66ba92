/*
 * Reads and writes files through descriptors with sharing locks, and offers the same operations on
 * bytes in memory. CFile keeps path, flags, descriptor and lock together in impl_, which is null
 * while no file is open; most operations go through opened(), which throws then. The flags given
 * at opening decide what Read and Write permit, since the descriptor may allow more. Failed system
 * calls become exceptions with the path and errno. CMemFile works on data and a position that may
 * lie past its end.
 */
#include "platform/system/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "platform/system/share_lock.h"

namespace vr {
namespace {

constexpr uint32_t kAccess = 3, kSharing = 0x70;

bool writes(uint32_t flags) {
  return flags & (CFile::modeWrite | CFile::modeReadWrite);
}

// Compatible sharing depends on the access: a reader denies only writing, while a writer leaves
// the switch and denies both, as does any sharing value not listed. So modeReadWrite with
// shareCompat gives reads, writes and both denials.
uint8_t shareMode(uint32_t flags) {
  using S = ShareLock;
  uint8_t mode = (flags & kAccess) == CFile::modeReadWrite ? S::reads | S::writes
                 : writes(flags)                           ? S::writes
                                                           : S::reads;
  switch (flags & kSharing) {
    case CFile::shareDenyNone: return mode;
    case CFile::shareDenyWrite: return mode | S::deniesWriting;
    case CFile::shareDenyRead: return mode | S::deniesReading;
    case CFile::shareCompat:
      if (!writes(flags)) return mode | S::deniesWriting;
  }
  return mode | S::deniesReading | S::deniesWriting;
}

}  // namespace

struct CFile::Impl {
  std::string path;
  uint32_t flags;
  int descriptor;
  ShareLock lock;
  // The lock goes first, while its descriptor is still open. A descriptor of -1 means that there
  // is nothing to close.
  ~Impl() {
    lock.release();
    if (descriptor >= 0) closeShared(descriptor);
  }
  // The default argument is evaluated at each call, so nothing that may change errno belongs
  // between the failed system call and this.
  [[noreturn]] void fail(int error = errno) const { throwFileError(path, error); }
};

CFile::CFile() = default;
CFile::CFile(const std::string& path, uint32_t flags) {
  Open(path, flags);
}
CFile::~CFile() = default;

CFile::Impl& CFile::opened() const {
  if (!impl_) throw CFileException(CFileException::invalidFile, {}, EBADF);
  return *impl_;
}

void CFile::Open(const std::string& path, uint32_t flags) {
  // The old file is closed even if the new one cannot be opened. The new state reaches impl_ only
  // when all has succeeded, so after an exception no file is open.
  impl_.reset();
  // modeNew needs no emptying: with O_EXCL the file is either new or refused.
  bool empties = flags & modeCreate && !(flags & (modeNoTruncate | modeNew));
  int how = writes(flags) || empties ? O_RDWR : O_RDONLY;  // a lock needs reading
  if (flags & (modeCreate | modeNew)) how |= O_CREAT;
  if (flags & modeNew) how |= O_EXCL;
  if (empties) how |= O_TRUNC;
  std::unique_ptr<Impl> impl(new Impl{path, flags, -1, {}});
  impl->descriptor = openShared(path, how, 0666, shareMode(flags), impl->lock);
  if (impl->descriptor < 0 && errno == EACCES && (flags & kAccess) == modeWrite)  // may be written, not read
    impl->descriptor = openShared(path, (how & ~O_ACCMODE) | O_WRONLY, 0666, shareMode(flags), impl->lock);
  if (impl->descriptor < 0) throwFileError(path, errno);
  struct stat status;
  // The system lets a folder be opened for reading, so it has to be refused here.
  if (!fstat(impl->descriptor, &status) && S_ISDIR(status.st_mode)) throwFileError(path, EISDIR);
  impl_ = std::move(impl);
}

void CFile::OpenTemporary(const std::string& folder, std::string_view prefix, uint32_t flags) {
  impl_.reset();
  TemporaryFile made = makeTemporaryFile(folder, prefix);
  Attach(made.descriptor, made.path, flags);
  // Attach acquires no lock, so the sharing mode is set afterwards. If that is refused, the file
  // just made is closed and deleted again.
  if (impl_->lock.acquire(made.descriptor, shareMode(flags))) return;
  Abort();
  unlink(made.path.c_str());
  throwFileError(made.path, EBUSY);
}

// From here on the descriptor belongs to this object, which closes it. The flags must suit it,
// since Read and Write go by them.
void CFile::Attach(int descriptor, const std::string& path, uint32_t flags) {
  impl_.reset(new Impl{path, flags, descriptor, {}});
}

size_t CFile::Read(void* to, size_t count) {
  Impl& file = opened();
  if ((file.flags & kAccess) == modeWrite) file.fail(EACCES);
  size_t done = 0;
  // One call may deliver less than was asked for, as pipes do, so only an answer of 0 counts as
  // the end. With 4 bytes left and 10 wanted, the first round gets 4, the second 0, and the answer
  // is 4.
  while (done < count) {
    ssize_t n = read(file.descriptor, static_cast<char*>(to) + done, count - done);
    if (n < 0 && errno == EINTR) continue;
    if (n < 0) file.fail();
    if (!n) break;
    done += size_t(n);
  }
  return done;
}

void CFile::Write(const void* from, size_t count) {
  Impl& file = opened();
  if (!writes(file.flags)) file.fail(EACCES);
  for (size_t done = 0; done < count;) {
    ssize_t n = write(file.descriptor, static_cast<const char*>(from) + done, count - done);
    if (n < 0 && errno == EINTR) continue;
    if (n < 0) file.fail();
    done += size_t(n);
  }
}

uint64_t CFile::Seek(int64_t offset, SeekPosition from) {
  Impl& file = opened();
  off_t at = lseek(file.descriptor, offset, from == begin ? SEEK_SET : from == end ? SEEK_END : SEEK_CUR);
  if (at < 0) file.fail();
  return uint64_t(at);
}

uint64_t CFile::GetPosition() const {
  Impl& file = opened();
  // Moves by nothing just to learn the position. What cannot be positioned, such as a pipe, makes
  // this throw.
  off_t at = lseek(file.descriptor, 0, SEEK_CUR);
  if (at < 0) file.fail();
  return uint64_t(at);
}

uint64_t CFile::GetLength() const {
  Impl& file = opened();
  struct stat status;
  if (fstat(file.descriptor, &status)) file.fail();
  return uint64_t(status.st_size);
}

void CFile::SetLength(uint64_t length) {
  Impl& file = opened();
  if (!writes(file.flags)) file.fail(EACCES);
  // Lock bytes lie from kEndOfData on, as the one for commits does, so the data has to end before
  // them. The position is not moved and may lie past the new end.
  if (length > kEndOfData) file.fail(EFBIG);
  if (ftruncate(file.descriptor, off_t(length))) file.fail();
}

void CFile::Flush() {
  Impl& file = opened();
  if (!fsync(file.descriptor) || errno == EINVAL || errno == EROFS) return;  // pipes and devices have no disk
  file.fail();
}

void CFile::Close() {
  if (!impl_) return;
  // Moved out first, so that this object counts as closed even when fail() throws. Exchanging the
  // descriptor for -1 keeps the destructor from closing it twice.
  auto file = std::move(impl_);
  file->lock.release();
  // A late failure to write is told here. After EINTR the descriptor is gone all the same.
  if (closeShared(std::exchange(file->descriptor, -1)) && errno != EINTR) file->fail();
}

void CFile::Abort() noexcept {
  // Impl's destructor ignores the result of closing, so unlike Close this loses a late write error
  // but never throws.
  impl_.reset();
}

const std::string& CFile::GetFilePath() const {
  static const std::string none;
  return impl_ ? impl_->path : none;
}

size_t CMemFile::Read(void* to, size_t count) {
  // Also keeps the subtraction below from wrapping when the position is past the end.
  if (position_ >= data.size()) return 0;
  count = std::min<uint64_t>(count, data.size() - position_);
  memcpy(to, data.data() + position_, count);
  position_ += count;
  return count;
}

// To grow is to copy all bytes into fresh memory, which costs more than to write them. So a large file gets
// much more room than it needs now: pages that it never reaches stay free.
static size_t roomBeyond(size_t capacity) {
  constexpr size_t kLarge = 64 << 10, kHuge = 16 << 20;
  // From 64 KiB the steps are 512 KiB, 4 MiB and 32 MiB; from there on the room doubles, as it
  // does below 64 KiB.
  return capacity * (capacity >= kLarge && capacity < kHuge ? 8 : 2);
}

void CMemFile::Write(const void* from, size_t count) {
  if (!count) return;
  if (position_ > data.max_size() - count) throw CFileException(CFileException::diskFull);
  // A gap left by seeking past the end is filled with zero bytes: with 4 bytes and position 10,
  // bytes 4 to 9 become zero.
  if (position_ > data.size()) data.resize(position_);
  // The part that replaces existing bytes; the rest is appended. With 10 bytes, position 8 and
  // count 5, 2 are replaced and 3 appended, which makes 13.
  size_t over = std::min<uint64_t>(count, data.size() - position_);
  memcpy(data.data() + position_, from, over);
  if (const size_t length = data.size() + count - over; length > data.capacity())
    data.reserve(std::max(length, roomBeyond(data.capacity())));
  data.append(static_cast<const char*>(from) + over, count - over);
  position_ += count;
}

uint64_t CMemFile::Seek(int64_t offset, SeekPosition from) {
  int64_t start = from == begin ? 0 : from == end ? int64_t(data.size()) : int64_t(position_), at;
  // Past the end is allowed and changes no data until something is written. On failure the
  // position stays.
  if (__builtin_add_overflow(start, offset, &at) || at < 0) throw CFileException(CFileException::badSeek);
  return position_ = uint64_t(at);
}

void CMemFile::SetLength(uint64_t length) {
  if (length > data.max_size()) throw CFileException(CFileException::diskFull);
  // Growth adds zero bytes. The position stays even if it now lies past the end, where Read
  // answers 0.
  data.resize(length);
}

}  // namespace vr
