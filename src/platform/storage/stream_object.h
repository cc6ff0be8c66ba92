// Streams as IStream: those of a root here, those in memory in memory_stream.cpp.
#pragma once
#include "platform/storage/opened.h"

namespace vr {

// What streams do alike, whatever their bytes lie in.
class PositionedStream : public Parts<CCmdTarget, IStream> {
 public:
  HRESULT Read(void*, uint32_t size, uint32_t* got) override;
  HRESULT Write(const void*, uint32_t size, uint32_t* done) override;
  HRESULT Seek(int64_t move, int origin, uint64_t* position) override;
  HRESULT CopyTo(IStream& to, uint64_t size, uint64_t* read, uint64_t* written) override;
  HRESULT Commit(uint32_t) override { return size().status; }  // streams have no transactions of their own
  HRESULT Revert() override { return size().status; }

 protected:
  struct Amount {
    HRESULT status;
    uint64_t value;
  };
  virtual Amount size() = 0;
  virtual Amount readAt(uint64_t at, void*, size_t) = 0;
  virtual Amount writeAt(uint64_t at, const void*, size_t) = 0;

  uint64_t position_ = 0;
};

class StreamObject final : public PositionedStream, public Opened {
 public:
  StreamObject(StorageObject& parent, Directory::Id id, uint32_t mode) : Opened(parent, id, mode) { enter(); }
  ~StreamObject() override;

  HRESULT SetSize(uint64_t) override;
  HRESULT Stat(StorageStat&) override;
  HRESULT Clone(ComPtr<IStream>& out) override;

  // Takes over all bytes without copying them; false when they belong to another root.
  bool adopt(const Volume&, const std::shared_ptr<Content>&);

 protected:
  Amount size() override;
  Amount readAt(uint64_t at, void*, size_t) override;
  Amount writeAt(uint64_t at, const void*, size_t) override;
};

}  // namespace vr
