// Arrays as they cross interfaces: elements of one type, in dimensions that each have a lowest index.
#pragma once
#include "platform/com/variant.h"

namespace vr {

struct SAFEARRAYBOUND {
  uint32_t count;
  int32_t lowest;
};
SAFEARRAY* SafeArrayCreate(VarType, uint32_t dimensions,
                           const SAFEARRAYBOUND*);  // null when it would be too large
HRESULT SafeArrayDestroy(SAFEARRAY*);               // answers DISP_E_ARRAYISLOCKED while data are in use
HRESULT SafeArrayCopy(const SAFEARRAY*, SAFEARRAY** to);
HRESULT SafeArrayGetVartype(const SAFEARRAY*, VarType*);
uint32_t SafeArrayGetDim(const SAFEARRAY*);
HRESULT SafeArrayGetLBound(const SAFEARRAY*, uint32_t dimension, int32_t*);  // dimensions count from 1
HRESULT SafeArrayGetUBound(const SAFEARRAY*, uint32_t dimension, int32_t*);
HRESULT SafeArrayGetElement(const SAFEARRAY*, const int32_t* indices,
                            void* value);  // the caller owns the copy
// For texts and objects, `value` is the pointer itself.
HRESULT SafeArrayPutElement(SAFEARRAY*, const int32_t* indices, const void* value);
HRESULT SafeArrayAccessData(SAFEARRAY*, void**);  // the first index runs fastest
HRESULT SafeArrayUnaccessData(SAFEARRAY*);

}  // namespace vr
