// The standard interfaces that the system offers or calls.
#pragma once
#include "platform/base/types.h"
#include "platform/com/basics.h"

namespace vr {

struct IErrorInfo : IUnknown {
  static constexpr GUID iid{"1CF2B120-547D-101B-8E65-08002B2BD119"};
  virtual HRESULT GetGUID(GUID*) = 0;
  virtual HRESULT GetSource(BSTR*) = 0;
  virtual HRESULT GetDescription(BSTR*) = 0;
  virtual HRESULT GetHelpFile(BSTR*) = 0;
  virtual HRESULT GetHelpContext(uint32_t*) = 0;
};
struct ISupportErrorInfo : IUnknown {
  static constexpr GUID iid{"DF0B3D60-548F-101B-8E65-08002B2BD119"};
  virtual HRESULT InterfaceSupportsErrorInfo(const GUID&) = 0;
};
HRESULT SetErrorInfo(uint32_t reserved, IErrorInfo*);  // Sets the thread's information; null clears it.
HRESULT GetErrorInfo(uint32_t reserved,
                     IErrorInfo**);  // hands it over and clears it; S_FALSE when there is none

struct IClassFactory : IUnknown {
  static constexpr GUID iid{"00000001-0000-0000-C000-000000000046"};
  virtual HRESULT CreateInstance(IUnknown* outer, const GUID&, void**) = 0;
  virtual HRESULT LockServer(int32_t lock) = 0;
};

struct CONNECTDATA {
  IUnknown* sink;
  uint32_t cookie;
};
struct IEnumConnections : IUnknown {
  static constexpr GUID iid{"B196B287-BAB4-101A-B69C-00AA00341D07"};
  virtual HRESULT Next(uint32_t count, CONNECTDATA*, uint32_t* got) = 0;
  virtual HRESULT Skip(uint32_t count) = 0;
  virtual HRESULT Reset() = 0;
  virtual HRESULT Clone(IEnumConnections**) = 0;
};
struct IConnectionPointContainer;
struct IConnectionPoint : IUnknown {
  static constexpr GUID iid{"B196B286-BAB4-101A-B69C-00AA00341D07"};
  virtual HRESULT GetConnectionInterface(GUID*) = 0;
  virtual HRESULT GetConnectionPointContainer(IConnectionPointContainer**) = 0;
  virtual HRESULT Advise(IUnknown* sink, uint32_t* cookie) = 0;
  virtual HRESULT Unadvise(uint32_t cookie) = 0;
  virtual HRESULT EnumConnections(IEnumConnections**) = 0;
};
struct IEnumConnectionPoints : IUnknown {
  static constexpr GUID iid{"B196B285-BAB4-101A-B69C-00AA00341D07"};
  virtual HRESULT Next(uint32_t count, IConnectionPoint**, uint32_t* got) = 0;
  virtual HRESULT Skip(uint32_t count) = 0;
  virtual HRESULT Reset() = 0;
  virtual HRESULT Clone(IEnumConnectionPoints**) = 0;
};
struct IConnectionPointContainer : IUnknown {
  static constexpr GUID iid{"B196B284-BAB4-101A-B69C-00AA00341D07"};
  virtual HRESULT EnumConnectionPoints(IEnumConnectionPoints**) = 0;
  virtual HRESULT FindConnectionPoint(const GUID&, IConnectionPoint**) = 0;
};
inline constexpr HRESULT CONNECT_E_NOCONNECTION = hresult(0x80040200),
                         CONNECT_E_ADVISELIMIT = hresult(0x80040201),
                         CONNECT_E_CANNOTCONNECT = hresult(0x80040202),
                         CLASS_E_NOAGGREGATION = hresult(0x80040110),
                         CLASS_E_CLASSNOTAVAILABLE = hresult(0x80040111),
                         REGDB_E_CLASSNOTREG = hresult(0x80040154), CO_E_DLLNOTFOUND = hresult(0x800401F8);

struct IPropertyNotifySink : IUnknown {
  static constexpr GUID iid{"9BFBBC02-EFF1-101A-84ED-00AA00341D07"};
  virtual HRESULT OnChanged(int32_t id) = 0;
  virtual HRESULT OnRequestEdit(int32_t id) = 0;  // S_FALSE forbids the change.
};

struct IEnumVARIANT : IUnknown {
  static constexpr GUID iid{"00020404-0000-0000-C000-000000000046"};
  virtual HRESULT Next(uint32_t count, VARIANT*, uint32_t* got) = 0;
  virtual HRESULT Skip(uint32_t count) = 0;
  virtual HRESULT Reset() = 0;
  virtual HRESULT Clone(IEnumVARIANT**) = 0;
};
struct IProvideClassInfo : IUnknown {
  static constexpr GUID iid{"B196B283-BAB4-101A-B69C-00AA00341D07"};
  virtual HRESULT GetClassInfo(ITypeInfo**) = 0;
};

struct IStream;
struct IStorage;
struct IPersist : IUnknown {
  static constexpr GUID iid{"0000010C-0000-0000-C000-000000000046"};
  virtual HRESULT GetClassID(GUID*) = 0;
};
struct IPersistStreamInit : IPersist {
  static constexpr GUID iid{"7FD52380-4E07-101B-AE2D-08002B2EC713"};
  virtual HRESULT IsDirty() = 0;
  virtual HRESULT Load(IStream*) = 0;
  virtual HRESULT Save(IStream*, int32_t clearDirty) = 0;
  virtual HRESULT GetSizeMax(uint64_t*) = 0;
  virtual HRESULT InitNew() = 0;
};
struct IPersistStorage : IPersist {
  static constexpr GUID iid{"0000010A-0000-0000-C000-000000000046"};
  virtual HRESULT IsDirty() = 0;
  virtual HRESULT InitNew(IStorage*) = 0;
  virtual HRESULT Load(IStorage*) = 0;
  virtual HRESULT Save(IStorage*, int32_t sameAsLoad) = 0;
  virtual HRESULT SaveCompleted(IStorage*) = 0;
  virtual HRESULT HandsOffStorage() = 0;
};

struct IFont : IUnknown {
  static constexpr GUID iid{"BEF6E002-A874-101A-8BBA-00AA00300CAB"};
  virtual HRESULT get_Name(BSTR*) = 0;
  virtual HRESULT put_Name(BSTR) = 0;
  virtual HRESULT get_Size(CURRENCY*) = 0;  // points
  virtual HRESULT put_Size(CURRENCY) = 0;
  virtual HRESULT get_Bold(int32_t*) = 0;
  virtual HRESULT put_Bold(int32_t) = 0;
  virtual HRESULT get_Italic(int32_t*) = 0;
  virtual HRESULT put_Italic(int32_t) = 0;
  virtual HRESULT get_Underline(int32_t*) = 0;
  virtual HRESULT put_Underline(int32_t) = 0;
  virtual HRESULT get_Strikethrough(int32_t*) = 0;
  virtual HRESULT put_Strikethrough(int32_t) = 0;
  virtual HRESULT get_Weight(int16_t*) = 0;
  virtual HRESULT put_Weight(int16_t) = 0;
  virtual HRESULT get_Charset(int16_t*) = 0;
  virtual HRESULT put_Charset(int16_t) = 0;
  virtual HRESULT Clone(IFont**) = 0;
  virtual HRESULT IsEqual(IFont*) = 0;
};
struct Type;
struct IFontDisp : IDispatch {
  static constexpr GUID iid{"BEF6E003-A874-101A-8BBA-00AA00300CAB"};
  static const Type type;
};
struct IPicture : IUnknown {
  static constexpr GUID iid{"7BF80980-BF32-101A-8BBB-00AA00300CAB"};
  virtual HRESULT get_Handle(uint32_t*) = 0;  // serial number of the picture; 0: empty
  virtual HRESULT get_Type(int16_t*) = 0;     // 0 none, 1 bitmap, 2 metafile, 3 icon, 4 enhanced metafile
  virtual HRESULT get_Width(int32_t*) = 0;    // hundredths of a millimetre
  virtual HRESULT get_Height(int32_t*) = 0;
  virtual HRESULT SaveAsFile(IStream*, int32_t* size) = 0;
  virtual HRESULT Render(HDC, const Rect& to) = 0;  // the whole picture, in the context's logical units
};
struct IPictureDisp : IDispatch {
  static constexpr GUID iid{"7BF80981-BF32-101A-8BBB-00AA00300CAB"};
  static const Type type;
};

}  // namespace vr
