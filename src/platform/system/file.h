// Files on disk and what behaves like one. Failures throw CFileException.
#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "platform/base/error.h"

namespace vr {

class CFile {
 public:
  enum OpenFlags : uint32_t {
    modeRead = 0, modeWrite = 1, modeReadWrite = 2,
    shareCompat = 0, shareExclusive = 0x10, shareDenyWrite = 0x20, shareDenyRead = 0x30, shareDenyNone = 0x40,
    modeCreate = 0x1000, modeNoTruncate = 0x2000, modeNew = 0x4000  // modeNew: fails when the name is taken
  };
  enum SeekPosition { begin, current, end };

  CFile();
  CFile(const std::string& path, uint32_t flags);
  virtual ~CFile();
  CFile(const CFile&) = delete;
  CFile& operator=(const CFile&) = delete;

  virtual void Open(const std::string& path, uint32_t flags);
  virtual size_t Read(void*, size_t);              // 0 at the end
  virtual void Write(const void*, size_t);         // all or a failure
  virtual uint64_t Seek(int64_t offset, SeekPosition from);
  virtual uint64_t GetPosition() const;
  virtual uint64_t GetLength() const;
  virtual void SetLength(uint64_t);
  virtual void Flush();                            // to the disk
  virtual void Close();
  virtual void LockRange(uint64_t position, uint64_t count);
  virtual void UnlockRange(uint64_t position, uint64_t count);
  const std::string& GetFilePath() const;

 private:
  struct Impl;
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
  std::string data;

 private:
  uint64_t position_ = 0;
};

// A file of which nobody else knows the name yet: made exclusively, readable by its owner only.
struct TemporaryFile {
  std::string path;
  int descriptor = -1;  // the caller closes it
};
TemporaryFile makeTemporaryFile(const std::string& folder = {}, std::string_view prefix = "~vr",
                                std::string_view extension = ".tmp");
std::string temporaryFolder();
bool fileExists(const std::string& path);
bool sameFile(const std::string& a, const std::string& b);  // by identity, not by name
void removeFile(const std::string& path);

}  // namespace vr
