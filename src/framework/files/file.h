// Every byte of the engine is read and written through QMFileBase: files on disk, streams of a report,
// memory. Failures are codes; none of these operations throws.
#pragma once
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "framework/base/object.h"
#include "platform/com/com_ptr.h"
#include "platform/system/file.h"

namespace vr {

struct IStorage;
struct IStream;

class QMFileBase : public QMObject {
 public:
  QMFileBase();
  ~QMFileBase() override;

  // Fewer bytes than asked for are no error, as long as there are any: see got. At the end: error::endOfFile.
  virtual ErrorCode Read(void*, size_t count, size_t& got) = 0;
  virtual ErrorCode Write(const void*, size_t count) = 0;  // Writes all bytes, or fails.
  virtual ErrorCode Close() = 0;
  virtual void Abort() = 0;  // closes without a word about failures
  virtual ErrorCode Seek(int64_t offset, int origin, uint64_t& position) = 0;  // CFile::begin, current, end
  virtual ErrorCode GetPosition(uint64_t&) = 0;
  virtual ErrorCode GetLength(uint64_t&) = 0;
  virtual ErrorCode SetLength(uint64_t) = 0;
  // The duplicate has the same data, and a position of its own. Files that cannot make one answer
  // error::notImplemented. The flags are for files on disk; 0 opens them to read and write, and shares them.
  virtual ErrorCode Duplicate(std::unique_ptr<QMFileBase>& copy, uint32_t openFlags = 0);
  virtual bool IsOpen() const { return true; }
  virtual void Lock() { mutex_.lock(); }  // for threads that share the file; its operations do not lock
  virtual void Unlock() { mutex_.unlock(); }
  virtual CFile& GetMFCFile();  // the same file, for archives; its failures are exceptions

  ErrorCode ReadAll(void*, size_t count);  // error::endOfFile when there are fewer
  ErrorCode Seek(int64_t offset, int origin = CFile::begin);
  ErrorCode SeekToBegin() { return Seek(0); }
  ErrorCode SeekToEnd() { return Seek(0, CFile::end); }
  ErrorCode SeekToEnd(uint64_t& position) { return Seek(0, CFile::end, position); }

 private:
  std::recursive_mutex mutex_;
  std::unique_ptr<CFile> adapter_;
};

// A QMFileBase over a file of the platform.
class QMFileImpl : public QMFileBase {
 public:
  using QMFileBase::Seek;
  ErrorCode Read(void*, size_t count, size_t& got) override;
  ErrorCode Write(const void*, size_t count) override;
  ErrorCode Close() override;
  void Abort() override;
  ErrorCode Seek(int64_t offset, int origin, uint64_t& position) override;
  ErrorCode GetPosition(uint64_t&) override;
  ErrorCode GetLength(uint64_t&) override;
  ErrorCode SetLength(uint64_t) override;
  bool IsOpen() const override;
  CFile& GetMFCFile() override { return GetCFile(); }

 protected:
  virtual CFile& GetCFile() = 0;
};

class QMFile : public QMFileImpl {
 public:
  ErrorCode Open(const std::string& path, uint32_t openFlags);  // CFile::OpenFlags
  // A new file with a name of its own, in the folder or beside the file that the path names; without a path
  // in the folder for temporary files. It stays until somebody removes it.
  // Without a prefix it takes QMGetTempFilePrefix.
  ErrorCode OpenTemp(const std::string& beside = {},
                     uint32_t openFlags = CFile::modeReadWrite | CFile::shareExclusive,
                     std::optional<std::string_view> prefix = {});
  const std::string& GetPath() const { return path_; }  // The path of the file that was opened last.
  ErrorCode Duplicate(std::unique_ptr<QMFileBase>& copy, uint32_t openFlags = 0) override;

 protected:
  CFile& GetCFile() override { return file_; }

 private:
  CFile file_;
  std::string path_;
};

// A stream of a compound file. Its storage must outlive it.
class QMOleStreamFile : public QMFileImpl {
 public:
  QMOleStreamFile();
  explicit QMOleStreamFile(ComPtr<IStream>);
  ~QMOleStreamFile() override;
  ErrorCode CreateStream(IStorage&, std::string_view name, uint32_t openFlags);
  ErrorCode OpenStream(IStorage&, std::string_view name, uint32_t openFlags);
  std::string GetStreamName() const;  // empty without a stream
  // Copies from this stream's position to the target's. Past the end it copies what there is, and answers
  // error::endOfFile.
  ErrorCode CopyTo(QMOleStreamFile& target, uint64_t count);
  ErrorCode CopyAllTo(QMOleStreamFile& target);  // Copies all from the position on.
  ErrorCode Duplicate(std::unique_ptr<QMFileBase>& copy, uint32_t openFlags = 0) override;
  IStream* GetStream() const;  // null when it is closed

 protected:
  CFile& GetCFile() override;

 private:
  class Stream;
  std::unique_ptr<Stream> file_;
};

// A reader's own position in a file that others read too: a duplicate where the file can make one, else the
// file itself.
class QMFileRef {
 public:
  QMFileRef(QMFileBase&, bool duplicate);
  QMFileBase& operator*() const { return file_; }
  QMFileBase* operator->() const { return &file_; }
  bool IsOwn() const { return own_ != nullptr; }

 private:
  std::unique_ptr<QMFileBase> own_;
  QMFileBase& file_;
};

ErrorCode QMErrorFromStgError(HRESULT);  // The code for a status of structured storage.
ErrorCode QMErrorFromFileCause(int);     // The code for the cause of a CFileException.

bool QMFileExists(const std::string& path);
ErrorCode QMRemoveFile(const std::string& path);
ErrorCode QMRenameFile(const std::string& from, const std::string& to);
// Replaces an existing file, and also moves to another disk.
ErrorCode QMMoveFile(const std::string& from, const std::string& to);
ErrorCode QMMakeBackup(const std::string& path, std::string& backup);  // a copy beside it
std::string_view QMGetTempFilePrefix();
// Puts the whole, finished file `written` into the place of the target, which keeps its rights and its links.
// Others see the old file or the new one, also after a crash. Both must be closed: error::fileInUse while
// somebody denies others to read the one or to write the other. After a failure `written` is still there.
ErrorCode QMReplaceFile(const std::string& written, const std::string& target);
// Copies to the target's position. If there are fewer bytes, it copies those and answers error::endOfFile.
ErrorCode QMCopyFileRange(QMFileBase& source, uint64_t offset, uint64_t length, QMFileBase& target,
                          uint64_t& copied);

}  // namespace vr
