// The library that reads grid layouts of another tool, as its interfaces are called. It is "ImpQRV.dll" in
// one of the folders for libraries.
//
//   HRESULT ImpQRVCreateObject(const GUID&, void**)   makes an IImportedLayout
//   int ImpQRVFreeString(char*)                       takes back each text that an object has handed out
//
// Texts are in code page 1252; indexes count from 0. Out values are only set on success.
#pragma once
#include "olap/component_api.h"

namespace vr {

inline constexpr char kImportLibrary[] = "ImpQRV.dll";

inline constexpr HRESULT kImportNotOpened = hresult(0x80040500);

// The selected members of a dimension.
struct IImportedMemberEnumerator : IUnknown {
  virtual HRESULT Reset() = 0;
  // Fewer than asked for: these were the last. A code is an OlapRelation.
  virtual HRESULT Next(int32_t count, char** uniqueNames, int16_t* codes, int32_t* fetched) = 0;

 protected:
  ~IImportedMemberEnumerator() = default;
};

struct IImportedMembers : IUnknown {
  virtual HRESULT GetCount(int32_t*) = 0;
  virtual HRESULT GetEnumerator(IImportedMemberEnumerator**) = 0;

 protected:
  ~IImportedMembers() = default;
};

struct IImportedDimension : IUnknown {
  virtual HRESULT GetName(char**) = 0;
  virtual HRESULT GetMode(int16_t*) = 0;  // an RDOlapDimensionSelection::Mode
  virtual HRESULT GetMembers(IOlapDimension*, IImportedMembers**) = 0;

 protected:
  ~IImportedDimension() = default;
};

struct IImportedSlice : IUnknown {
  virtual HRESULT GetDimensionName(char**) = 0;
  virtual HRESULT GetMember(IOlapDimension*, IOlapMember**) = 0;

 protected:
  ~IImportedSlice() = default;
};

struct IImportedLayout : IUnknown {
  static constexpr GUID iid{"736D0871-92CA-11D1-9DBF-00A0C92C558E"};
  virtual HRESULT Open(const char* path) = 0;
  virtual HRESULT GetRowCount(int32_t*) = 0;
  virtual HRESULT GetRow(int32_t index, IImportedDimension**) = 0;
  virtual HRESULT GetColumnCount(int32_t*) = 0;
  virtual HRESULT GetColumn(int32_t index, IImportedDimension**) = 0;
  virtual HRESULT GetSliceCount(int32_t*) = 0;
  virtual HRESULT GetSlice(int32_t index, IImportedSlice**) = 0;

 protected:
  ~IImportedLayout() = default;
};

}  // namespace vr
