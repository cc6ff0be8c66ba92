// The tables from which a dual interface answers IDispatch. They are generated, constant and free of relocations in
// their rows; a host can also build them at run time.
#pragma once
#include "platform/com/basics.h"

namespace vr {

enum : uint8_t { ArgIn = 1, ArgOut = 2, ArgResult = 4, ArgOptional = 8, ArgPreset = 16 };
struct Arg {           // ref: what an interface or enumeration type means: 1 + its index in the library's types
  uint32_t name;       // offset into the library's texts
  VarType type;        // with VT_BYREF where the method takes a pointer that the caller fills
  uint16_t ref;
  uint8_t flags;
  int32_t preset;      // the value of an omitted argument, when ArgPreset is set
};
enum : uint8_t { MemberCall, MemberGet, MemberPut, MemberPutRef };
struct Member {
  uint32_t name;
  int32_t id;
  uint16_t slot, firstArg;  // slot counts from the first after IDispatch; firstArg indexes the library's args
  uint8_t args, kind;
};
struct EnumMember {
  uint32_t name;
  int32_t value;
};
enum : uint8_t { TypeDual, TypeVtable, TypeDispatch, TypeEnum, TypeCoClass, TypeAlias };

struct TypeLibrary;
struct Type {
  GUID iid;
  uint32_t name;
  uint8_t kind;
  uint16_t count;
  const Member* members;       // dual, vtable and event interfaces, in slot order
  const EnumMember* values;    // enumerations
  const Type* const* parts;    // a coclass's interfaces, the default first; ends with null
  // Calls the member with one VARIANT an argument, in declared order, already coerced to its type; the result
  // argument included. Null where a type cannot be called.
  HRESULT (*call)(void* self, uint16_t member, VARIANT* args);
  const TypeLibrary* library;
};
struct TypeLibrary {
  GUID id;
  uint32_t name;
  uint16_t major, minor, count;
  const char* texts;           // all names, each ended by 0; the first is empty
  const Arg* args;
  const Type* const* types;
};

struct ITypeLib;
HRESULT idsOfNames(const Type&, const char16_t* const* names, uint32_t count, int32_t* ids);
HRESULT invoke(const Type&, void* self, int32_t id, uint16_t flags, DISPPARAMS*, VARIANT* result, EXCEPINFO*,
               uint32_t* badArgument);
HRESULT typeInfo(const Type&, ITypeInfo**);
HRESULT typeLibrary(const TypeLibrary&, ITypeLib**);

}  // namespace vr
