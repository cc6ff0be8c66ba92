// Files as the storage module uses them: read and written at positions, all of it or a failure. Failures are
// thrown as COleException with a status of structured storage.
#pragma once
#include <sys/types.h>

#include <cstddef>
#include <memory>
#include <string>

#include "platform/com/basics.h"

namespace vr {

// The calls that put something on a disk. Tests replace them to see what a full disk leaves behind.
struct FileCalls {
  int (*open)(const char* path, int flags, mode_t rights);
  ssize_t (*write)(int descriptor, const void* from, size_t size, off_t at);
  int (*sync)(int descriptor);
  int (*link)(int descriptor, const char* name);  // gives a name to a file that has none
  int (*rename)(const char* from, const char* to);
  uint64_t (*room)(const char* folder);  // free bytes on its disk
};
extern FileCalls fileCalls;

HRESULT statusOf(int osError, HRESULT otherwise);
[[noreturn]] void fail(HRESULT);
[[noreturn]] void failWithSystemError(HRESULT otherwise);  // by errno

class DataFile {
 public:
  explicit DataFile(int descriptor) : descriptor(descriptor) {}  // owns it
  ~DataFile();
  DataFile(const DataFile&) = delete;
  DataFile& operator=(const DataFile&) = delete;

  uint64_t size() const;
  void read(uint64_t at, void* to, size_t size) const;
  void write(uint64_t at, const void* from, size_t size);
  void setSize(uint64_t);
  void sync();

  const int descriptor;
};

// A file that nobody else knows: without a name, or with one of its own where the file system wants names.
struct FreshFile {
  FreshFile(const std::string& folder, mode_t rights);
  ~FreshFile();  // what still has its own name is removed
  FreshFile(const FreshFile&) = delete;
  FreshFile& operator=(const FreshFile&) = delete;

  bool becomeNew(const std::string& path);  // takes a free name in the folder; false when it is taken
  // Takes the name of another file. Only one process at a time may do this to a path.
  void replace(const std::string& path);

  std::shared_ptr<DataFile> file;
  std::string folder, name;  // name: its own, while it has one
};

std::shared_ptr<DataFile> scratchFile();  // without a name, on a disk
// Whether so many bytes may lie on the disk for scratch files for hours. Each save needs room there, and so
// do other programs.
bool mayStayInScratch(uint64_t size);
// The same bytes where nobody else can write them. Null if they cannot be had, or only by a long wait or in
// the last room for scratch files.
std::shared_ptr<DataFile> privateCopy(const DataFile&);
std::shared_ptr<DataFile> memoryFile();

}  // namespace vr
