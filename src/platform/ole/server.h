// What an object's program offers when it lives in this process: a class of com/class_factory.h that answers
// IPersistStorage and IOleObject, and IViewObject when it can draw itself.
//
// Where a call takes a `part`, it is always -1: the whole object.
#pragma once
#include <string>
#include <vector>

#include "platform/base/types.h"
#include "platform/com/basics.h"

namespace vr {

class CDC;
struct IDataObject;
struct IEnumSTATDATA;
struct IMoniker;
struct IOleContainer;
struct Msg;

enum : int32_t {
  OLEIVERB_PRIMARY = 0,
  OLEIVERB_SHOW = -1,
  OLEIVERB_OPEN = -2,
  OLEIVERB_HIDE = -3,
  OLEIVERB_UIACTIVATE = -4,
  OLEIVERB_INPLACEACTIVATE = -5
};
// Nobody is asked: OLECLOSE_PROMPTSAVE saves like the first.
enum : uint32_t { OLECLOSE_SAVEIFDIRTY = 0, OLECLOSE_NOSAVE = 1, OLECLOSE_PROMPTSAVE = 2 };
enum : uint32_t { OLEMISC_INSIDEOUT = 0x80, OLEMISC_ACTIVATEWHENVISIBLE = 0x100 };  // GetMiscStatus
struct OleVerb {
  int32_t id = OLEIVERB_PRIMARY;
  std::string name;
};

struct IOleClientSite : IUnknown {  // the place of an object in its document
  static constexpr GUID iid{"00000118-0000-0000-C000-000000000046"};
  virtual HRESULT SaveObject() = 0;
  virtual HRESULT GetMoniker(uint32_t assign, uint32_t which, IMoniker**) = 0;
  virtual HRESULT GetContainer(IOleContainer**) = 0;
  virtual HRESULT ShowObject() = 0;
  virtual HRESULT OnShowWindow(int32_t shown) = 0;
  virtual HRESULT RequestNewObjectLayout() = 0;
};

struct IAdviseSink : IUnknown {  // hears of changes to an object
  static constexpr GUID iid{"0000010F-0000-0000-C000-000000000046"};
  virtual void OnDataChange() = 0;
  virtual void OnViewChange(uint32_t aspect, int32_t part) = 0;
  virtual void OnRename(IMoniker*) = 0;
  virtual void OnSave() = 0;
  virtual void OnClose() = 0;
};

// Only SetClientSite, GetClientSite, Close, DoVerb, Advise, Unadvise and GetMiscStatus are called here. A
// program may answer E_NOTIMPL to the others.
struct IOleObject : IUnknown {
  static constexpr GUID iid{"00000112-0000-0000-C000-000000000046"};
  virtual HRESULT SetClientSite(IOleClientSite*) = 0;
  virtual HRESULT GetClientSite(IOleClientSite**) = 0;
  virtual HRESULT SetHostNames(const char16_t* container, const char16_t* object) = 0;
  virtual HRESULT Close(uint32_t save) = 0;
  virtual HRESULT SetMoniker(uint32_t which, IMoniker*) = 0;
  virtual HRESULT GetMoniker(uint32_t assign, uint32_t which, IMoniker**) = 0;
  virtual HRESULT InitFromData(IDataObject*, int32_t creation, uint32_t reserved) = 0;
  virtual HRESULT GetClipboardData(uint32_t reserved, IDataObject**) = 0;
  virtual HRESULT DoVerb(int32_t verb, const Msg*, IOleClientSite*, int32_t part, HWND parent,
                         const Rect*) = 0;
  virtual HRESULT EnumVerbs(std::vector<OleVerb>&) = 0;
  virtual HRESULT Update() = 0;
  virtual HRESULT IsUpToDate() = 0;
  virtual HRESULT GetUserClassID(GUID*) = 0;
  virtual HRESULT GetUserType(uint32_t form, BSTR*) = 0;
  virtual HRESULT SetExtent(uint32_t aspect, const Size*) = 0;  // hundredths of a millimetre
  virtual HRESULT GetExtent(uint32_t aspect, Size*) = 0;
  virtual HRESULT Advise(IAdviseSink*, uint32_t* connection) = 0;
  virtual HRESULT Unadvise(uint32_t connection) = 0;
  virtual HRESULT EnumAdvise(IEnumSTATDATA**) = 0;
  virtual HRESULT GetMiscStatus(uint32_t aspect, uint32_t*) = 0;
  virtual HRESULT SetColorScheme(const void* palette) = 0;
};

struct IViewObject : IUnknown {
  static constexpr GUID iid{"00000127-0000-0000-C000-000000000046"};
  virtual HRESULT Draw(uint32_t aspect, CDC&, Rect) = 0;
  virtual HRESULT GetExtent(uint32_t aspect, Size*) = 0;  // hundredths of a millimetre
};

}  // namespace vr
