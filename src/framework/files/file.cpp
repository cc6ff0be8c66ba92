/*
 * Gives files on disk and streams of compound files one interface that answers error codes, and
 * copies, moves and replaces files by name. QMFileImpl forwards its operations to the platform
 * file from GetCFile and turns exceptions into codes; FileAdapter goes the other way, for callers
 * that want a platform file. Streams take part through a nested CFile that loops over the stream's
 * calls and throws on a bad status. Most functions answer 0 for success, so the first nonzero
 * answer is passed straight on.
 */
#include "framework/files/file.h"

#include <cerrno>

#include "framework/base/error.h"
#include "platform/base/text.h"
#include "platform/res/resource.h"
#include "platform/storage/storage.h"
#include "platform/storage/target_file.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr size_t kChunk = 1 << 16;

// Any file of the engine, for those who want one of the platform.
class FileAdapter : public CFile {
 public:
  // Holds a plain reference, so the file must outlive its adapter.
  explicit FileAdapter(QMFileBase& file) : file_(file) {}
  size_t Read(void* to, size_t count) override {
    size_t got = 0;
    ErrorCode e = file_.Read(to, count, got);
    // The end of the file is no exception for users of a CFile: they see it in the count, which is
    // returned below.
    if (e != error::endOfFile) QMThrowError(e);
    return got;
  }
  void Write(const void* from, size_t count) override { QMThrowError(file_.Write(from, count)); }
  uint64_t Seek(int64_t offset, SeekPosition from) override {
    uint64_t position = 0;
    QMThrowError(file_.Seek(offset, from, position));
    return position;
  }
  uint64_t GetPosition() const override {
    uint64_t position = 0;
    QMThrowError(file_.GetPosition(position));
    return position;
  }
  uint64_t GetLength() const override {
    uint64_t length = 0;
    QMThrowError(file_.GetLength(length));
    return length;
  }
  void SetLength(uint64_t length) override { QMThrowError(file_.SetLength(length)); }
  void Flush() override {}  // a QMFileBase has no such operation; who owns a QMFileBuffer flushes it
  void Close() override { QMThrowError(file_.Close()); }
  void Abort() noexcept override { file_.Abort(); }
  bool IsOpen() const override { return file_.IsOpen(); }

 private:
  QMFileBase& file_;
};

}  // namespace

// ---- Any file

QMFileBase::QMFileBase() = default;
QMFileBase::~QMFileBase() = default;

ErrorCode QMFileBase::Duplicate(std::unique_ptr<QMFileBase>& copy, uint32_t) {
  // Cleared before anything can fail, so that a caller does not go on with a file from an earlier
  // call.
  copy = nullptr;
  return QMSetError(error::notImplemented);
}

CFile& QMFileBase::GetMFCFile() {
  // Made on the first request and kept, so later calls give the same object.
  if (!adapter_) adapter_ = std::make_unique<FileAdapter>(*this);
  return *adapter_;
}

ErrorCode QMFileBase::ReadAll(void* to, size_t count) {
  // Read may give fewer bytes than asked for, so the rest is asked for again at the place reached.
  // A count of 0 succeeds without reading.
  for (size_t done = 0, got; done < count; done += got) {
    if (auto e = Read(static_cast<char*>(to) + done, count - done, got)) return e;
    // Without this test, a Read that succeeds with no bytes would keep the loop going for ever.
    if (!got) return QMSetError(error::endOfFile);
  }
  return 0;
}

ErrorCode QMFileBase::Seek(int64_t offset, int origin) {
  uint64_t position;
  return Seek(offset, origin, position);
}

// ---- Files of the platform

ErrorCode QMFileImpl::Read(void* to, size_t count, size_t& got) {
  // Set before the platform is called, so that it is 0 if the read throws.
  got = 0;
  return guarded([&]() -> ErrorCode {
    got = GetCFile().Read(to, count);
    // Getting fewer bytes than wanted is a success; none at all is the end of the file, unless
    // none were asked for.
    return count && !got ? QMSetError(error::endOfFile) : 0;
  });
}
ErrorCode QMFileImpl::Write(const void* from, size_t count) {
  return guarded([&] { GetCFile().Write(from, count); });
}
ErrorCode QMFileImpl::Close() {
  return guarded([&] { GetCFile().Close(); });
}
void QMFileImpl::Abort() {
  GetCFile().Abort();
}
ErrorCode QMFileImpl::Seek(int64_t offset, int origin, uint64_t& position) {
  // The origin is cast unchecked, so callers must pass the values of CFile::SeekPosition.
  return guarded([&] { position = GetCFile().Seek(offset, CFile::SeekPosition(origin)); });
}
ErrorCode QMFileImpl::GetPosition(uint64_t& position) {
  return guarded([&] { position = GetCFile().GetPosition(); });
}
ErrorCode QMFileImpl::GetLength(uint64_t& length) {
  return guarded([&] { length = GetCFile().GetLength(); });
}
ErrorCode QMFileImpl::SetLength(uint64_t length) {
  return guarded([&] { GetCFile().SetLength(length); });
}
bool QMFileImpl::IsOpen() const {
  return const_cast<QMFileImpl*>(this)->GetCFile().IsOpen();
}

// ---- Files on disk

ErrorCode QMFile::Open(const std::string& path, uint32_t openFlags) {
  return guarded([&] {
    file_.Open(path, openFlags);
    // Reached only if the file opened; after a failure the former path stays.
    path_ = path;
  });
}

static std::string folderFor(const std::string& path) {
  auto status = fileStatus(path);
  // A path that names an existing folder is taken as it is. Otherwise "a/b.txt" gives "a/", and
  // "b.txt", having no slash, gives the current folder.
  if (path.empty() || (status && status->isFolder)) return path;
  size_t slash = path.rfind('/');
  return slash == std::string::npos ? "." : path.substr(0, slash + 1);
}

ErrorCode QMFile::OpenTemp(const std::string& beside, uint32_t openFlags,
                           std::optional<std::string_view> prefix) {
  return guarded([&]() -> ErrorCode {
    std::string start = "~" + std::string(prefix ? *prefix : QMGetTempFilePrefix());
    try {
      file_.OpenTemporary(folderFor(beside), start, openFlags);
    } catch (const CFileException& e) {
      // A name that is already taken gets a code of its own here; other failures are passed on to
      // guarded.
      if (e.osError != EEXIST) throw;
      return QMSetError(error::fileAlreadyExists);
    }
    // The full name is known only once the file is open, so it is asked of the file.
    path_ = file_.GetFilePath();
    return 0;
  });
}

ErrorCode QMFile::Duplicate(std::unique_ptr<QMFileBase>& copy, uint32_t openFlags) {
  copy = nullptr;
  return guarded([&]() -> ErrorCode {
    auto made = std::make_unique<QMFile>();
    // Opens the same path a second time, so the copy has a position of its own, starting at the
    // beginning. Flags of 0 ask for reading and writing with nobody shut out.
    if (auto e = made->Open(path_, openFlags ? openFlags : CFile::modeReadWrite | CFile::shareDenyNone))
      return e;
    copy = std::move(made);
    return 0;
  });
}

// ---- Streams of compound files

class QMOleStreamFile::Stream : public CFile {
 public:
  ComPtr<IStream> stream;

  size_t Read(void* to, size_t count) override {
    size_t done = 0;
    // The 1 only lets the loop start; the first Read replaces it before it is added to done. A
    // Read that gives 0 bytes ends the loop, and the caller gets the smaller count.
    for (uint32_t got = 1; done < count && got; done += got)
      check(opened().Read(static_cast<char*>(to) + done, portion(count - done), &got));
    return done;
  }
  void Write(const void* from, size_t count) override {
    for (size_t done = 0; done < count;) {
      uint32_t written = 0;
      check(opened().Write(static_cast<const char*>(from) + done, portion(count - done), &written));
      // A write that succeeds without taking a byte would repeat for ever, so it counts as a full
      // disk.
      if (!written) throw CFileException(CFileException::diskFull);
      done += written;
    }
  }
  uint64_t Seek(int64_t offset, SeekPosition from) override {
    uint64_t position = 0;
    HRESULT status = opened().Seek(offset, from, &position);
    // This status has no row in the table of QMErrorFromStgError, which would report it as the
    // general dosError.
    if (status == STG_E_INVALIDFUNCTION) throw CFileException(CFileException::badSeek);
    check(status);
    return position;
  }
  // Moving by 0 from the current place changes nothing and answers the position.
  uint64_t GetPosition() const override { return const_cast<Stream*>(this)->Seek(0, current); }
  uint64_t GetLength() const override {
    StorageStat stat;
    check(opened().Stat(stat));
    return stat.size;
  }
  void SetLength(uint64_t length) override { check(opened().SetSize(length)); }
  void Flush() override { check(opened().Commit()); }
  // Dropping the reference is the closing: afterwards IsOpen answers false, and opened() throws
  // for any further use.
  void Close() override { stream = nullptr; }
  void Abort() noexcept override { stream = nullptr; }
  bool IsOpen() const override { return bool(stream); }

 private:
  // A stream counts in 32 bits, so larger requests go in pieces of at most 1 << 30 bytes; the
  // loops in Read and Write put them together.
  static uint32_t portion(size_t count) { return uint32_t(std::min<size_t>(count, 1 << 30)); }
  static void check(HRESULT status) { QMErrorInfo::Create(QMErrorFromStgError(status)).Throw(); }
  IStream& opened() const {
    if (!stream) throw CFileException(CFileException::invalidFile);
    return *stream;
  }
};

static ErrorCode storageError(HRESULT status) {
  ErrorCode code = QMErrorFromStgError(status);
  // Raised as the current error only if the status maps to a failure, so a success leaves the
  // current error alone.
  return code ? QMSetError(code) : code;
}

QMOleStreamFile::QMOleStreamFile() : file_(std::make_unique<Stream>()) {}
QMOleStreamFile::QMOleStreamFile(ComPtr<IStream> stream) : QMOleStreamFile() {
  file_->stream = std::move(stream);
}
QMOleStreamFile::~QMOleStreamFile() = default;
CFile& QMOleStreamFile::GetCFile() {
  return *file_;
}
IStream* QMOleStreamFile::GetStream() const {
  return file_->stream.get();
}

// The flags of files on disk are those of structured storage, as far as both have them.
ErrorCode QMOleStreamFile::CreateStream(IStorage& storage, std::string_view name, uint32_t openFlags) {
  return storageError(storage.CreateStream(name, openFlags, file_->stream));
}
ErrorCode QMOleStreamFile::OpenStream(IStorage& storage, std::string_view name, uint32_t openFlags) {
  return storageError(storage.OpenStream(name, openFlags, file_->stream));
}

std::string QMOleStreamFile::GetStreamName() const {
  StorageStat stat;
  // A closed stream, or one that cannot be asked, has an empty name.
  return IsOpen() && succeeded(file_->stream->Stat(stat)) ? stat.name : std::string();
}

ErrorCode QMOleStreamFile::CopyTo(QMOleStreamFile& target, uint64_t count) {
  if (!IsOpen() || !target.IsOpen()) return QMSetError(error::invalidFileHandle);
  uint64_t copied = 0;
  if (auto e = storageError(file_->stream->CopyTo(*target.file_->stream, count, &copied))) return e;
  // The copy starts at the current position of both streams. If the source ends early, what was
  // copied stays in the target and the answer is endOfFile.
  return copied < count ? QMSetError(error::endOfFile) : 0;
}

ErrorCode QMOleStreamFile::CopyAllTo(QMOleStreamFile& target) {
  uint64_t position, length;
  if (auto e = GetPosition(position)) return e;
  if (auto e = GetLength(length)) return e;
  // A position may lie past the end. With a length of 100, position 30 leaves 70 bytes to copy,
  // and position 120 leaves 0 instead of wrapping to a huge count.
  return CopyTo(target, length - std::min(position, length));
}

ErrorCode QMOleStreamFile::Duplicate(std::unique_ptr<QMFileBase>& copy, uint32_t) {
  copy = nullptr;
  if (!IsOpen()) return QMSetError(error::invalidFileHandle);
  return guarded([&]() -> ErrorCode {
    auto made = std::make_unique<QMOleStreamFile>();
    // The clone works on the same bytes with a position of its own. It is made from the open
    // stream, so the flags in the second argument are not used.
    if (auto e = storageError(file_->stream->Clone(made->file_->stream))) return e;
    copy = std::move(made);
    return 0;
  });
}

// ---- References

static std::unique_ptr<QMFileBase> duplicateOf(QMFileBase& file) {
  std::unique_ptr<QMFileBase> copy;
  // A failing Duplicate raises an error of its own. The one from before is kept here and put back,
  // because the caller goes on without a copy.
  QMErrorInfoPtr before = QMGetCurrentError();
  if (file.Duplicate(copy))
    static_cast<void>(QMSetCurrentError(std::move(before)));  // no failure of the reader's
  return copy;
}

// If no copy can be made, the reference falls back on the file itself and then shares its
// position. This relies on own_ being initialised, and thus declared, before file_.
QMFileRef::QMFileRef(QMFileBase& file, bool duplicate)
    : own_(duplicate ? duplicateOf(file) : nullptr), file_(own_ ? *own_ : file) {}

// ---- Codes

ErrorCode QMErrorFromStgError(HRESULT status) {
  // Several statuses share a code, so the way back from a code to its status is not unique.
  // Successes have to be listed too, since a status without a row is answered with dosError.
  static constexpr struct {
    HRESULT status;
    ErrorCode code;
  } kCodes[] = {
      {S_OK, 0},
      {STG_S_CONVERTED, 0},
      {STG_E_FILENOTFOUND, error::fileNotFound},
      {STG_E_PATHNOTFOUND, error::invalidDirectory},
      {hresult(0x8007000F), error::invalidDirectory},  // no such drive
      {hresult(0x80070015), error::invalidDirectory},  // the drive is not ready
      {STG_E_TOOMANYOPENFILES, error::tooManyOpenFiles},
      {STG_E_ACCESSDENIED, error::accessDenied},
      {hresult(0x80030013), error::accessDenied},  // the disk is write-protected
      {STG_E_INUSE, error::accessDenied},
      {hresult(0x80030006), error::invalidFileHandle},
      {hresult(0x80030009), error::invalidFileHandle},  // an invalid pointer
      {STG_E_INVALIDHEADER, error::invalidFileHandle},
      {STG_E_INVALIDNAME, error::invalidFileHandle},
      {STG_E_INSUFFICIENTMEMORY, error::memoryFull},
      {hresult(0x80030012), error::noMoreFiles},
      {STG_E_SHAREVIOLATION, error::fileInUse},
      {hresult(0x80030106), error::fileInUse},  // it must be shared
      {STG_E_LOCKVIOLATION, error::fileLocked},
      {STG_E_FILEALREADYEXISTS, error::fileAlreadyExists},
      {STG_E_MEDIUMFULL, error::diskFull},
      {hresult(0x800300FE), error::notImplemented},
  };
  for (auto& row : kCodes)
    if (status == row.status) return row.code;
  return error::dosError;
}

ErrorCode QMErrorFromFileCause(int cause) {
  // The codes after fileError follow the numbering of the causes: a full disk, cause 13, gives
  // 14529 + 13 = 14542, which is diskFull.
  return error::fileError.value + uint32_t(cause);
}

// ---- Files by name

bool QMFileExists(const std::string& path) {
  return fileExists(path);
}
ErrorCode QMRemoveFile(const std::string& path) {
  return guarded([&] { removeFile(path); });
}
ErrorCode QMRenameFile(const std::string& from, const std::string& to) {
  return guarded([&] { renameFile(from, to); });
}

ErrorCode QMMoveFile(const std::string& from, const std::string& to) {
  // Renaming is tried only while the target's name is free. If it is taken, or the rename fails,
  // the contents are copied by QMReplaceFile.
  if (!QMFileExists(to) && !QMRenameFile(from, to)) return 0;
  return QMReplaceFile(from, to);
}

ErrorCode QMMakeBackup(const std::string& path, std::string& backup) {
  QMFile from, to;
  uint64_t length, copied;
  // Writers are shut out while the copy is made, so the length taken below stays right.
  if (auto e = from.Open(path, CFile::modeRead | CFile::shareDenyWrite)) return e;
  if (auto e = from.GetLength(length)) return e;
  if (auto e = to.OpenTemp(path)) return e;
  ErrorCode e = QMCopyFileRange(from, 0, length, to, copied);
  // Closing can fail as well, so the backup counts as made only after it. On any failure the
  // temporary file is removed, and the caller's backup name stays unchanged.
  if (!e) e = to.Close();
  if (e)
    static_cast<void>(QMRemoveFile(to.GetPath()));
  else
    backup = to.GetPath();
  return e;
}

// The first three characters of the text.
std::string_view QMGetTempFilePrefix() {
  std::string_view text = resources().textView(textId::temporaryFilePrefix).value_or("");
  size_t end = 0;
  // The loop counts characters while end counts bytes, so a character of several bytes is not cut
  // in two. A shorter text is taken whole.
  for (int characters = 0; characters < 3 && end < text.size(); ++characters) nextCharacter(text, end);
  return text.substr(0, end);
}

ErrorCode QMReplaceFile(const std::string& written, const std::string& target) {
  constexpr uint32_t kMode = STGM_READWRITE | STGM_SHARE_DENY_NONE;
  return guarded([&]() -> ErrorCode {
    CFile source(written, CFile::modeRead | CFile::shareDenyWrite);
    auto copy = [&](DataFile& to) {
      auto chunk = std::make_unique_for_overwrite<char[]>(kChunk);
      // The same copy may run twice, first for a new file and then for an existing one, and the
      // first run may have left the source at its end.
      source.Seek(0, CFile::begin);  // the second time, when somebody took a new file's name meanwhile
      for (uint64_t at = 0; size_t got = source.Read(chunk.get(), kChunk); at += got)
        to.write(at, chunk.get(), got);
    };
    try {
      // An answer of false means that the name is already in use; the existing file is then opened
      // and its contents replaced.
      if (!TargetFile::createNew(target, kMode, copy))
        TargetFile::open(target, kMode)->replace(copy, /*onlyIfCurrent=*/false);
    } catch (const COleException& e) {
      // Failures of the target carry a storage status, so they are translated by the table above
      // before guarded would see them.
      return storageError(e.status);
    }
    static_cast<void>(QMRemoveFile(written));  // the target is in its place all the same
    return 0;
  });
}

// Both files are positioned for each piece, since they may be the same.
ErrorCode QMCopyFileRange(QMFileBase& source, uint64_t offset, uint64_t length, QMFileBase& target,
                          uint64_t& copied) {
  // Counts up with each piece written, so after a failure it tells how much has arrived.
  copied = 0;
  return guarded([&]() -> ErrorCode {
    uint64_t start;
    // The copy goes to where the target stands on entry. That place is kept, because seeking in
    // the source moves the target too when both are one file.
    if (auto e = target.GetPosition(start)) return e;
    // The buffer is no larger than the range. With full reads, 150000 bytes go in pieces of 65536,
    // 65536 and 18928.
    auto chunk = std::make_unique_for_overwrite<char[]>(size_t(std::min<uint64_t>(length, kChunk)));
    while (copied < length) {
      size_t got;
      if (auto e = source.Seek(int64_t(offset + copied))) return e;
      if (auto e = source.Read(chunk.get(), size_t(std::min<uint64_t>(length - copied, kChunk)), got))
        return e;
      // A source that ends before the range does is a failure, and the pieces already written stay
      // in the target.
      if (!got) return QMSetError(error::endOfFile);
      if (auto e = target.Seek(int64_t(start + copied))) return e;
      if (auto e = target.Write(chunk.get(), got)) return e;
      copied += got;
    }
    return 0;
  });
}

}  // namespace vr
