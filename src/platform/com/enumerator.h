// Enumerators over a copy of their items.
#pragma once
#include <vector>

#include "platform/com/object.h"
#include "platform/com/variant.h"

namespace vr {

// Item owns what Out hands over; handOut makes a counted copy.
template <class I, class Item, class Out, void (*handOut)(const Item&, Out&)>
class Enumerator : public Parts<CCmdTarget, I> {
 public:
  // The position must not exceed the number of items, because Next and Skip subtract it from the
  // size without a sign.
  explicit Enumerator(std::vector<Item> items, size_t position = 0)
      : items_(std::move(items)), position_(position) {}

  HRESULT Next(uint32_t count, Out* out, uint32_t* got) override {
    if (got) *got = 0;
    if (!out) return E_POINTER;
    // Without `got` a caller could not learn that fewer items came, so only single steps are
    // allowed.
    if (!got && count > 1) return E_INVALIDARG;
    // With 5 items at position 3, a request for 4 gives 2 and answers S_FALSE.
    uint32_t given = uint32_t(std::min<size_t>(count, items_.size() - position_));
    for (uint32_t i = 0; i < given; ++i) handOut(items_[position_++], out[i]);
    if (got) *got = given;
    return given == count ? S_OK : S_FALSE;
  }
  HRESULT Skip(uint32_t count) override {
    size_t left = items_.size() - position_;
    position_ += std::min<size_t>(count, left);
    return count <= left ? S_OK : S_FALSE;
  }
  HRESULT Reset() override {
    position_ = 0;
    return S_OK;
  }
  // The clone has its own copy of the items and goes on from the current position.
  HRESULT Clone(I** out) override {
    if (!out) return E_POINTER;
    *out = ComPtr<I>(new Enumerator(items_, position_)).detach();
    return S_OK;
  }

 private:
  std::vector<Item> items_;
  size_t position_;
};

inline void handOutValue(const Variant& from, VARIANT& to) {
  // The receiver's memory may hold anything, and VariantCopy clears its target first, so it must
  // be made empty before.
  VariantInit(&to);
  static_cast<void>(VariantCopy(&to, &from));
}
inline ComPtr<IEnumVARIANT> enumerate(std::vector<Variant> items) {
  return ComPtr<IEnumVARIANT>(new Enumerator<IEnumVARIANT, Variant, VARIANT, handOutValue>(std::move(items)));
}

}  // namespace vr
