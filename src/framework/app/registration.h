// What the registry tells other programs of the library's classes. Below HKEY_CLASSES_ROOT, for a ProgID
// PREFIX.NAME.VERSION:
//
//   CLSID\{...}               "NAME Object"; in it InprocServer32 (this file), ProgID, TypeLib,
//                             VersionIndependentProgID
//   PREFIX.NAME               "NAME Object"; in it CLSID and CurVer, the ProgID with its version
//   PREFIX.NAME.VERSION       "NAME Object"; in it CLSID
//   TypeLib\{...}\VERSION     the library's name; in it 0\linux, this file
//
// Each function does all of its work or none of it. What is gone already is no failure.
#pragma once
#include <string_view>

#include "platform/base/error.h"

namespace vr {

struct TypeLibrary;

ErrorCode RegisterProgID(std::string_view progId, const GUID& clsid, const GUID& typeLibrary);
ErrorCode UnregisterProgID(std::string_view progId, const GUID& clsid);
ErrorCode RegisterTypeLib(const TypeLibrary&);
ErrorCode UnregisterTypeLib(const TypeLibrary&);

}  // namespace vr
