// What clients see of the type tables: which members an object has, with their ids, arguments and types.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/com/com_ptr.h"
#include "platform/com/type.h"
#include "platform/com/variant.h"

namespace vr {

inline constexpr HRESULT TYPE_E_ELEMENTNOTFOUND = hresult(0x8002802B),
                         TYPE_E_CANTLOADLIBRARY = hresult(0x80029C4A);

struct TypeAttributes {
  std::string name;
  GUID guid;
  uint8_t kind;      // TypeDual ...
  uint32_t members;  // functions of an interface, values of an enumeration
  uint32_t parts;    // interfaces of a coclass, those of its events behind the others
};
struct ArgumentDescription {
  std::string name;
  VarType type;               // with VT_BYREF where the member takes a pointer
  uint8_t flags;              // ArgIn ...
  ComPtr<ITypeInfo> meaning;  // the interface or enumeration that it stands for, or null
  Variant preset;             // empty when there is none
};
struct TypeMemberDescription {
  std::string name;
  int32_t id;
  uint8_t kind;   // MemberCall ...
  uint8_t flags;  // MemberHidden ...
  uint16_t slot;  // in the interface's table of functions, IUnknown's first included
  std::vector<ArgumentDescription> arguments;  // without the result
  ArgumentDescription result;                  // type VT_VOID: none
};

struct ITypeInfo : IUnknown {
  static constexpr GUID iid{"00020401-0000-0000-C000-000000000046"};
  virtual HRESULT GetTypeAttr(TypeAttributes&) = 0;
  virtual HRESULT GetFuncDesc(uint32_t index, TypeMemberDescription&) = 0;
  // Describes a value of an enumeration.
  virtual HRESULT GetVarDesc(uint32_t index, std::string& name, int32_t& value) = 0;
  // Gives an interface of a coclass.
  virtual HRESULT GetRefTypeOfImplType(uint32_t index, ComPtr<ITypeInfo>&) = 0;
  virtual HRESULT GetIDsOfNames(const char16_t* const* names, uint32_t count, int32_t* ids) = 0;
  virtual HRESULT Invoke(void* self, int32_t id, uint16_t flags, DISPPARAMS*, VARIANT* result, EXCEPINFO*,
                         uint32_t* badArgument) = 0;
  virtual HRESULT GetContainingTypeLib(ComPtr<ITypeLib>&, uint32_t* index) = 0;
  virtual const Type& table() = 0;  // lives as long as this object

 protected:
  ~ITypeInfo() = default;
};

struct ITypeLib : IUnknown {
  static constexpr GUID iid{"00020402-0000-0000-C000-000000000046"};
  virtual HRESULT GetLibAttr(std::string& name, GUID& guid, uint16_t& major, uint16_t& minor) = 0;
  virtual uint32_t GetTypeInfoCount() = 0;
  virtual HRESULT GetTypeInfo(uint32_t index, ComPtr<ITypeInfo>&) = 0;
  virtual HRESULT GetTypeInfoOfGuid(const GUID&, ComPtr<ITypeInfo>&) = 0;

 protected:
  ~ITypeLib() = default;
};

// Describes a type whose tables do not live for ever, and keeps them.
ComPtr<ITypeInfo> describeType(std::shared_ptr<const Type>);

}  // namespace vr
