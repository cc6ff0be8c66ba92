// What this system and the component share that reaches data sources for dictionaries. It is that which also
// describes dictionaries: see database/dictionary/metadata_api.h. None is supplied.
#pragma once
#include "platform/com/basics.h"

namespace vr {

struct IDataSourceBridge : IUnknown {
  static constexpr GUID iid{"5B8C1F0E-7A43-4D92-8E61-2F9D0A6C73B4"};
  // The source is a data source's name, or the path of a database file. Any other error than 0 is a failure.
  virtual HRESULT Connect(BSTR source, int32_t* error, VARIANT* connectText) = 0;
  virtual HRESULT ListCatalogs(BSTR connectText, int32_t* error, VARIANT* names) = 0;  // an array of texts
  virtual HRESULT Close() = 0;

 protected:
  ~IDataSourceBridge() = default;
};

}  // namespace vr
