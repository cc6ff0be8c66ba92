// A list that clients walk through by position and with a loop. A body tells its count and its items:
//
//   class SortFields : public Collection<SortFields, ISortFields> {
//    public:
//     using Collection::Collection;
//     int32_t Count();
//     Result<RDSortField*> Item(int32_t index);
//   };
//
// It is made anew for each get, about a report or an object of one, and reads the engine's list at each call.
#pragma once
#include "automation/served/served.h"
#include "framework/objects/collection.h"

namespace vr {

class CollectionBody : public ServedWrapper {
 public:
  using ServedWrapper::ServedWrapper;
  Kept<QMCollection> NewEnum();

  virtual int32_t itemCount() = 0;                  // This and the next may end in an exception.
  virtual ComPtr<IDispatch> itemAt(int32_t n) = 0;  // from 0
};

// The item of a list of pointers at a client's position; DISP_E_BADINDEX outside.
template <class List>
auto itemOf(const List& list, int32_t index) -> Result<decltype(&**std::begin(list))> {
  if (index < 1 || index > std::end(list) - std::begin(list)) return DISP_E_BADINDEX;
  return &*std::begin(list)[index - 1];
}

// First is the position of the first item.
template <class Self, class I, int32_t First = 1>
class Collection : public Faces<Self, CollectionBody, I> {
 public:
  using Faces<Self, CollectionBody, I>::Faces;

  int32_t itemCount() override { return self().Count(); }
  ComPtr<IDispatch> itemAt(int32_t n) override {
    using Function = detail::FunctionOf<decltype(&Self::Item)>;
    VARIANT position = Variant(n + First);
    ComPtr<IDispatch> item;
    refuse(hand(Function::call(*this, self(), &Self::Item, position), item.out()));
    return item;
  }

 private:
  Self& self() { return static_cast<Self&>(*this); }
};

}  // namespace vr
