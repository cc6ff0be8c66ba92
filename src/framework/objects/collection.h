// Collections that clients walk through. Items count from 1.
#pragma once
#include "framework/objects/com_object.h"

namespace vr {

class QMCollection : public Parts<QMDualWrapperObject, IEnumVARIANT> {
 public:
  using Parts::Parts;
  void InitEnumerator() { cursor_ = 0; }

  // Answers E_UNEXPECTED if an item cannot be had. Those before it are handed out and counted.
  HRESULT Next(uint32_t count, VARIANT*, uint32_t* got) override;
  HRESULT Skip(uint32_t count) override;
  HRESULT Reset() override;
  HRESULT Clone(IEnumVARIANT**) override;  // begins at the first item

 protected:
  // Makes a collection of the same items; null if that fails.
  virtual ComPtr<QMCollection> CreateClone() = 0;
  virtual int32_t GetCount() = 0;
  virtual ComPtr<IDispatch> GetItem(int32_t index) = 0;  // Answers null if there is none.

 private:
  int32_t cursor_ = 0;  // items already handed out
};

}  // namespace vr
