/*
 * Keeps a stream's bytes in one std::string that a stream and its clones hold together, while each
 * has a position of its own. A write past the end first grows the string through SetSize, so a gap
 * between the old end and the write reads as zeros.
 */
#include "platform/storage/stream_object.h"

namespace vr {
namespace {

constexpr uint64_t kLargestInMemory = UINT32_MAX;

class MemoryStream final : public PositionedStream {
 public:
  explicit MemoryStream(std::shared_ptr<std::string> bytes) : bytes_(std::move(bytes)) {}

  HRESULT SetSize(uint64_t size) override {
    if (size > kLargestInMemory) return STG_E_MEDIUMFULL;
    return guarded([&] {
      bytes_->resize(size_t(size));
      return S_OK;
    });
  }
  HRESULT Stat(StorageStat& stat) override {
    stat = {};
    stat.size = bytes_->size();
    stat.mode = STGM_READWRITE;
    return S_OK;
  }
  HRESULT Clone(ComPtr<IStream>& out) override {
    auto* clone = new MemoryStream(bytes_);
    clone->position_ = position_;
    out = ComPtr<IStream>(clone);
    return S_OK;
  }

 protected:
  Amount size() override { return {S_OK, bytes_->size()}; }
  Amount readAt(uint64_t at, void* to, size_t size) override {
    // std::string::copy throws for a start beyond the end, so a read there is answered with 0
    // bytes instead.
    return {S_OK, at < bytes_->size() ? bytes_->copy(static_cast<char*>(to), size, size_t(at)) : 0};
  }
  Amount writeAt(uint64_t at, const void* from, size_t size) override {
    if (!size) return {S_OK, 0};
    // Written as a subtraction so that a huge position cannot wrap: with size 10, at may be
    // 4294967285 at most.
    if (at > kLargestInMemory - size) return {STG_E_MEDIUMFULL, 0};
    if (at + size > bytes_->size()) {
      if (HRESULT grown = SetSize(at + size); failed(grown)) return {grown, 0};
    }
    memcpy(bytes_->data() + at, from, size);
    return {S_OK, size};
  }

 private:
  std::shared_ptr<std::string> bytes_;  // shared with the clones
};

}  // namespace

ComPtr<IStream> CreateStreamInMemory(std::string bytes) {
  return ComPtr<IStream>(new MemoryStream(std::make_shared<std::string>(std::move(bytes))));
}

}  // namespace vr
