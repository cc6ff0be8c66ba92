// Files on disk and what behaves like one. Failures throw CFileException.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/error.h"
#include "platform/system/time.h"

namespace vr {

class CFile {
 public:
  // clang-format off
  enum OpenFlags : uint32_t {
    modeRead = 0, modeWrite = 1, modeReadWrite = 2,
    shareCompat = 0,  // readers shut out writers, writers shut out everybody
    shareExclusive = 0x10, shareDenyWrite = 0x20, shareDenyRead = 0x30, shareDenyNone = 0x40,
    modeCreate = 0x1000, modeNoTruncate = 0x2000, modeNew = 0x4000  // modeNew: fails when the name is taken
  };
  // clang-format on
  enum SeekPosition { begin, current, end };

  CFile();
  CFile(const std::string& path, uint32_t flags);
  virtual ~CFile();
  CFile(const CFile&) = delete;
  CFile& operator=(const CFile&) = delete;

  virtual void Open(const std::string& path, uint32_t flags);
  // Makes a new file as makeTemporaryFile does; GetFilePath tells its name.
  void OpenTemporary(const std::string& folder, std::string_view prefix, uint32_t flags);
  void Attach(int descriptor, const std::string& path, uint32_t flags);  // takes it over, without sharing
  virtual size_t Read(void*, size_t);                                    // 0 at the end
  virtual void Write(const void*, size_t);                               // all or a failure
  virtual uint64_t Seek(int64_t offset, SeekPosition from);
  virtual uint64_t GetPosition() const;
  virtual uint64_t GetLength() const;
  virtual void SetLength(uint64_t);
  virtual void Flush();  // to the disk
  virtual void Close();
  virtual void Abort() noexcept;  // closes without a word about failures
  virtual bool IsOpen() const { return impl_ != nullptr; }
  const std::string& GetFilePath() const;

 private:
  struct Impl;
  Impl& opened() const;
  std::unique_ptr<Impl> impl_;
};

class CMemFile : public CFile {  // grows in memory
 public:
  CMemFile() = default;
  explicit CMemFile(std::string bytes) : data(std::move(bytes)) {}
  size_t Read(void*, size_t) override;
  void Write(const void*, size_t) override;
  uint64_t Seek(int64_t offset, SeekPosition from) override;
  uint64_t GetPosition() const override { return position_; }
  uint64_t GetLength() const override { return data.size(); }
  void SetLength(uint64_t) override;
  void Flush() override {}
  void Close() override {}
  bool IsOpen() const override { return true; }
  std::string data;

 private:
  uint64_t position_ = 0;
};

[[noreturn]] void throwFileError(const std::string& path, int osError);  // a CFileException, from errno

// A file of which nobody else knows the name yet: made exclusively, readable by its owner only. Its name is
// the prefix, four hexadecimal digits and the extension. Throws when 100 names in a row are taken (osError is
// EEXIST).
struct TemporaryFile {
  std::string path;
  int descriptor = -1;  // the caller closes it
};
TemporaryFile makeTemporaryFile(const std::string& folder = {}, std::string_view prefix = "~vr",
                                std::string_view extension = ".tmp");
std::string temporaryFolder();

struct FileStatus {
  uint64_t size;
  FILETIME modified, accessed;
  bool isFolder, readOnly;  // readOnly: for this process
};
std::optional<FileStatus> fileStatus(const std::string& path);
bool fileExists(const std::string& path);
bool sameFile(const std::string& a, const std::string& b);  // by identity, not by name
void removeFile(const std::string& path);
void renameFile(const std::string& from, const std::string& to);
void copyFile(const std::string& from, const std::string& to);  // over an existing one

// The bytes of a file that others may have open. Nothing if there are more than `most`.
std::optional<std::string> readWholeFile(const std::string& path, uint64_t most = 64 << 20);
// Puts a new whole file into the place of the one at path, which keeps its rights: other processes see the
// old bytes or the new ones, also after a crash. What a crash leaves is called NAME~1a2b.new. A symbolic link
// stays one.
void replaceFile(const std::string& path, std::string_view bytes, uint32_t rightsOfNewFile = 0666);

// "*" stands for any text, "?" for one character; ASCII letter case does not count.
bool matchesPattern(std::string_view name, std::string_view pattern);
std::vector<std::string> filesIn(const std::string& folder, std::string_view pattern);  // names, sorted

}  // namespace vr
