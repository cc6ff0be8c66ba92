// Structured storage: a file that holds storages and streams, as folders hold folders and files.
//
// A transacted root writes nothing into its file before Commit, which puts a whole new file in its place. A
// direct one does so at the latest when it is released; only Commit tells whether it worked.
//
// An element is open once at a time: whoever opens it again gets STG_E_ACCESSDENIED until the first one lets
// go. When its parent is released or reverted, or the element is destroyed, it answers STG_E_REVERTED. Each
// object is used by one thread at a time; different ones of a root may be used at the same time.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "platform/com/com_ptr.h"

namespace vr {

// STGM_PRIORITY and STGC_OVERWRITE are taken, but change nothing.
enum : uint32_t {
  STGM_READ = 0,  // mode & 3: the access
  STGM_WRITE = 1,
  STGM_READWRITE = 2,
  STGM_SHARE_EXCLUSIVE = 0x10,  // mode & 0x70: what others may do meanwhile
  STGM_SHARE_DENY_WRITE = 0x20,
  STGM_SHARE_DENY_READ = 0x30,
  STGM_SHARE_DENY_NONE = 0x40,
  STGM_CREATE = 0x1000,
  STGM_TRANSACTED = 0x10000,
  STGM_CONVERT = 0x20000,
  STGM_PRIORITY = 0x40000,
  STGM_DELETEONRELEASE = 0x4000000
};
enum : uint32_t { STGC_DEFAULT = 0, STGC_OVERWRITE = 1, STGC_ONLYIFCURRENT = 2 };
enum : int { STREAM_SEEK_SET, STREAM_SEEK_CUR, STREAM_SEEK_END };
inline constexpr HRESULT STG_S_CONVERTED = hresult(0x00030200), STG_E_INVALIDFUNCTION = hresult(0x80030001),
                         STG_E_FILENOTFOUND = hresult(0x80030002), STG_E_PATHNOTFOUND = hresult(0x80030003),
                         STG_E_TOOMANYOPENFILES = hresult(0x80030004),
                         STG_E_ACCESSDENIED = hresult(0x80030005),
                         STG_E_INSUFFICIENTMEMORY = hresult(0x80030008),
                         STG_E_SEEKERROR = hresult(0x80030019), STG_E_WRITEFAULT = hresult(0x8003001D),
                         STG_E_READFAULT = hresult(0x8003001E), STG_E_SHAREVIOLATION = hresult(0x80030020),
                         STG_E_LOCKVIOLATION = hresult(0x80030021),
                         STG_E_FILEALREADYEXISTS = hresult(0x80030050),
                         STG_E_MEDIUMFULL = hresult(0x80030070), STG_E_INVALIDHEADER = hresult(0x800300FB),
                         STG_E_INVALIDNAME = hresult(0x800300FC), STG_E_INVALIDFLAG = hresult(0x800300FF),
                         STG_E_INUSE = hresult(0x80030100), STG_E_NOTCURRENT = hresult(0x80030101),
                         STG_E_REVERTED = hresult(0x80030102), STG_E_DOCFILECORRUPT = hresult(0x80030109);

struct StorageStat {
  std::string name;
  bool isStorage = false;
  uint64_t size = 0;
  GUID clsid;
  int64_t modified = 0, created = 0;  // 100 ns since 1601; 0: none
  uint32_t mode = 0;                  // STGM_*, of an open one
};

struct IStream : IUnknown {
  static constexpr GUID iid{"0000000C-0000-0000-C000-000000000046"};
  virtual HRESULT Read(void*, uint32_t size, uint32_t* got = nullptr) = 0;  // a short read succeeds
  virtual HRESULT Write(const void*, uint32_t size, uint32_t* done = nullptr) = 0;
  virtual HRESULT Seek(int64_t move, int origin, uint64_t* position = nullptr) = 0;
  virtual HRESULT SetSize(uint64_t) = 0;
  virtual HRESULT CopyTo(IStream& to, uint64_t size, uint64_t* read = nullptr,
                         uint64_t* written = nullptr) = 0;
  virtual HRESULT Commit(uint32_t flags = STGC_DEFAULT) = 0;
  virtual HRESULT Revert() = 0;
  virtual HRESULT Stat(StorageStat&) = 0;
  virtual HRESULT Clone(ComPtr<IStream>& out) = 0;  // its own position, the same data
};

struct IStorage : IUnknown {
  static constexpr GUID iid{"0000000B-0000-0000-C000-000000000046"};
  virtual HRESULT CreateStream(std::string_view name, uint32_t mode, ComPtr<IStream>& out) = 0;
  virtual HRESULT OpenStream(std::string_view name, uint32_t mode, ComPtr<IStream>& out) = 0;
  virtual HRESULT CreateStorage(std::string_view name, uint32_t mode, ComPtr<IStorage>& out) = 0;
  virtual HRESULT OpenStorage(std::string_view name, uint32_t mode, ComPtr<IStorage>& out) = 0;
  virtual HRESULT CopyTo(IStorage& to) = 0;
  virtual HRESULT MoveElementTo(std::string_view name, IStorage& to, std::string_view newName, bool copy) = 0;
  virtual HRESULT Commit(uint32_t flags = STGC_DEFAULT) = 0;
  virtual HRESULT Revert() = 0;
  virtual HRESULT Elements(std::vector<StorageStat>&) = 0;
  virtual HRESULT DestroyElement(std::string_view name) = 0;
  virtual HRESULT RenameElement(std::string_view from, std::string_view to) = 0;
  virtual HRESULT SetClass(const GUID&) = 0;
  virtual HRESULT Stat(StorageStat&) = 0;
};

HRESULT StgIsStorageFile(const std::string& path);  // S_FALSE: another kind of file
// Without a path it is temporary. STGM_CONVERT: an old file becomes the stream "CONTENTS" (STG_S_CONVERTED).
HRESULT StgCreateDocfile(const std::string& path, uint32_t mode, ComPtr<IStorage>& out);
HRESULT StgOpenStorage(const std::string& path, uint32_t mode, ComPtr<IStorage>& out);
// A temporary root becomes the file at the path, which is made or replaced in one step and keeps its rights.
// `holder` may be the root that has this very file open for writing: it hands it over, so that nobody gets in
// between, and goes on with what it holds as a temporary one. After a failure nothing has changed.
HRESULT StgCommitAs(IStorage& root, const std::string& path, IStorage* holder = nullptr);
HRESULT StgCreateInMemory(ComPtr<IStorage>& out);                   // for the clipboard and tests
HRESULT StgOpenInMemory(std::string bytes, ComPtr<IStorage>& out);  // a whole compound file
HRESULT StgBytes(IStorage& root, std::string& bytes);               // what it would be as a file
ComPtr<IStream> CreateStreamInMemory(std::string bytes = {});

}  // namespace vr
