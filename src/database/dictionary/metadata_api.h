// What this system and the component that describes dictionaries kept elsewhere share. The component is an
// outside library, registered under kMetadataClass; none is supplied.
#pragma once
#include "platform/com/basics.h"

namespace vr {

inline constexpr GUID kMetadataClass{"C3234CD7-0265-11D3-B7B3-00A0C9A4144A"};

// A described object: the dictionary, or one of its tables, fields, links ... sources/host_description.h and
// dictionary/metadata.h list the names. What an object merely lacks is an empty value, or a count of 0.
struct IDictionaryObject : IUnknown {
  static constexpr GUID iid{"7D1A2B64-90C3-4E0B-9F4A-3C5E0C7B61D2"};
  // A text, a 32-bit number, or an array of texts.
  virtual HRESULT GetProperty(BSTR name, VARIANT* value) = 0;
  virtual HRESULT GetCount(BSTR collection, int32_t* count) = 0;
  virtual HRESULT GetItem(BSTR collection, int32_t index, IDictionaryObject** item) = 0;  // From 0.

 protected:
  ~IDictionaryObject() = default;
};

// The component itself. Once it has opened a dictionary, it is also its IDictionaryObject.
struct IDictionaryMetadata : IUnknown {
  static constexpr GUID iid{"C3234CD6-0265-11D3-B7B3-00A0C9A4144A"};
  virtual HRESULT SetLibrary(BSTR fileName) = 0;  // The library through which it is to read.
  // The engine always passes the request "MetaDataOpen.xml" and the mode 1; what others would mean is not
  // known. `opened` stays 0 when there is no such dictionary.
  virtual HRESULT Open(BSTR request, VARIANT connectText, VARIANT path, int32_t mode, int16_t* opened) = 0;

 protected:
  ~IDictionaryMetadata() = default;
};

}  // namespace vr
