/*
 * Implements arrays of one element type as a single block of memory with a list of bounds. Type,
 * bounds and block are fixed at creation. Single elements are found by their indices and copied in
 * or out, so that array and caller each own theirs. Direct access to the block counts a lock, and
 * the array cannot be destroyed until each lock has been given back.
 */
#include "platform/com/safe_array.h"

#include <cstdlib>
#include <memory>

#include "platform/com/element.h"

namespace vr {

// Deleting this frees the block but not what its elements own; SafeArrayDestroy has to release
// that first.
struct SAFEARRAY {
  VarType type;
  uint32_t elementSize;
  uint32_t locks = 0;
  uint64_t count = 1;  // The count of elements in all dimensions.
  std::vector<SAFEARRAYBOUND> bounds;
  std::unique_ptr<char, void (*)(void*)> data{nullptr, free};

  char* at(const int32_t* indices) const {  // null outside the bounds
    // With bounds of 3 elements from 1 and 4 from 0, the indices {2, 3} give 1 + 3 * 3 = position
    // 10. The subtraction is done in 64 bits because an index and a lowest bound of opposite sign
    // could overflow 32.
    uint64_t position = 0, step = 1;
    for (size_t i = 0; i < bounds.size(); ++i) {
      int64_t index = int64_t(indices[i]) - bounds[i].lowest;
      if (index < 0 || index >= bounds[i].count) return nullptr;
      position += uint64_t(index) * step;
      step *= bounds[i].count;
    }
    return data.get() + position * elementSize;
  }
};

namespace {

constexpr uint64_t kMostBytes = uint64_t(1) << 31;
constexpr uint32_t kMostDimensions = 60;  // as many as clients in Basic can declare

}  // namespace

SAFEARRAY* SafeArrayCreate(VarType type, uint32_t dimensions, const SAFEARRAYBOUND* bounds) {
  uint32_t size = sizeOfElement(type);
  if (!size || !dimensions || dimensions > kMostDimensions || !bounds) return nullptr;
  auto array = std::make_unique<SAFEARRAY>(SAFEARRAY{type, size});
  for (uint32_t i = 0; i < dimensions; ++i) {
    // Keeps the highest index within int32_t, on which SafeArrayGetUBound relies.
    if (int64_t(bounds[i].lowest) + bounds[i].count - 1 > INT32_MAX) return nullptr;
    array->count *= bounds[i].count;
    // Checking after every dimension keeps the products from wrapping: what passed is at most 2^31
    // bytes, and the next count is below 2^32.
    if (array->count * size > kMostBytes) return nullptr;
    array->bounds.push_back(bounds[i]);
  }
  // An empty array still gets room for one element, since calloc may answer null for zero bytes
  // and that would look like a failure. The zeros matter too: SafeArrayDestroy may meet elements
  // that were never set.
  array->data.reset(static_cast<char*>(calloc(std::max<uint64_t>(array->count, 1), size)));
  return array->data ? array.release() : nullptr;
}

HRESULT SafeArrayDestroy(SAFEARRAY* array) {
  if (!array) return S_OK;
  if (array->locks) return DISP_E_ARRAYISLOCKED;
  std::unique_ptr<SAFEARRAY> owned(array);
  if (ownsPointer(array->type) || array->type == VT_VARIANT)
    for (uint64_t i = 0; i < array->count; ++i)
      freeElement(array->type, array->data.get() + i * array->elementSize);
  return S_OK;
}

HRESULT SafeArrayCopy(const SAFEARRAY* from, SAFEARRAY** to) {
  if (!to) return E_POINTER;
  *to = nullptr;
  if (!from) return S_OK;
  // The copy starts without locks, whatever the source has, so the cleanup below cannot be
  // refused. Elements not reached before a failure are still zero.
  SAFEARRAY* copy = SafeArrayCreate(from->type, uint32_t(from->bounds.size()), from->bounds.data());
  if (!copy) return E_OUTOFMEMORY;
  HRESULT result = S_OK;
  try {
    for (uint64_t at = 0, end = from->count * from->elementSize; at < end && succeeded(result);
         at += from->elementSize)
      result = copyElement(from->type, copy->data.get() + at, from->data.get() + at);
  } catch (const std::bad_alloc&) {
    result = E_OUTOFMEMORY;
  }
  if (failed(result))
    static_cast<void>(SafeArrayDestroy(copy));
  else
    *to = copy;
  return result;
}

HRESULT SafeArrayGetVartype(const SAFEARRAY* array, VarType* type) {
  if (!array || !type) return E_INVALIDARG;
  *type = array->type;
  return S_OK;
}

uint32_t SafeArrayGetDim(const SAFEARRAY* array) {
  return array ? uint32_t(array->bounds.size()) : 0;
}

HRESULT SafeArrayGetLBound(const SAFEARRAY* array, uint32_t dimension, int32_t* bound) {
  if (!array || !bound) return E_INVALIDARG;
  if (!dimension || dimension > array->bounds.size()) return DISP_E_BADINDEX;
  *bound = array->bounds[dimension - 1].lowest;
  return S_OK;
}

HRESULT SafeArrayGetUBound(const SAFEARRAY* array, uint32_t dimension, int32_t* bound) {
  // This call checks the arguments and leaves the lowest index in `bound`. A lowest of 1 and a
  // count of 3 then give 3; an empty dimension gives one less than its lowest.
  if (HRESULT h = SafeArrayGetLBound(array, dimension, bound); failed(h)) return h;
  *bound = int32_t(*bound + int64_t(array->bounds[dimension - 1].count) - 1);
  return S_OK;
}

HRESULT SafeArrayGetElement(const SAFEARRAY* array, const int32_t* indices, void* value) try {
  if (!array || !indices || !value) return E_INVALIDARG;
  char* element = array->at(indices);
  return element ? copyElement(array->type, value, element) : DISP_E_BADINDEX;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

HRESULT SafeArrayPutElement(SAFEARRAY* array, const int32_t* indices, const void* value) try {
  if (!array || !indices || (!value && !ownsPointer(array->type))) return E_INVALIDARG;
  char* element = array->at(indices);
  if (!element) return DISP_E_BADINDEX;
  alignas(8) char old[16], copy[16];  // no element is larger
  // The copy is made before the array is touched, so a failure leaves the old element in place.
  // copyElement takes the address of an element; for texts and objects `value` is the element
  // itself, hence its own address, and it may be null.
  if (HRESULT h = copyElement(array->type, copy, ownsPointer(array->type) ? &value : value); failed(h))
    return h;
  memcpy(old, element, array->elementSize);
  memcpy(element, copy, array->elementSize);
  freeElement(array->type, old);  // may run a client's code, which may read this array
  return S_OK;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

HRESULT SafeArrayAccessData(SAFEARRAY* array, void** data) {
  if (!array || !data) return E_INVALIDARG;
  ++array->locks;
  *data = array->data.get();
  return S_OK;
}

HRESULT SafeArrayUnaccessData(SAFEARRAY* array) {
  if (!array) return E_INVALIDARG;
  // Without this check an unmatched call would wrap the count and lock the array for good.
  if (!array->locks) return E_UNEXPECTED;
  --array->locks;
  return S_OK;
}

}  // namespace vr
