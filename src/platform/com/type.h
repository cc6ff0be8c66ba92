// The tables from which a dual interface answers IDispatch. They are generated, constant and free of
// relocations in their rows; a host can also build them while the program runs (type_builder.h). What only
// the tables' own files need stands in type_table.h.
#pragma once
#include "platform/com/basics.h"

namespace vr {

// clang-format off
enum : uint8_t { ArgIn = 1, ArgOut = 2, ArgResult = 4, ArgOptional = 8, ArgPreset = 16 };
struct Arg {           // ref: what an interface or enumeration type means: 1 + its index in the library's types
  uint32_t name;       // offset into the library's texts
  VarType type;        // with VT_BYREF where the method takes a pointer that the caller fills
  uint16_t ref;
  uint8_t flags;       // the result, if any, is the last argument
  int32_t preset;      // the value of an omitted argument, when ArgPreset is set; of a text: its offset
};
enum : uint8_t { MemberCall, MemberGet, MemberPut, MemberPutRef };
enum : uint8_t { MemberHidden = 1, MemberRestricted = 2 };  // not shown to people; not for scripts
struct Member {
  uint32_t name;
  int32_t id;
  uint16_t slot, firstArg;  // slot counts from the first after IDispatch; firstArg indexes the library's args
  uint8_t args, kind, flags;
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
  const uint16_t* index;       // finds members, see MemberIndex; null: they are searched one by one
  const Type* const* events;   // the interfaces through which a coclass calls its clients, as parts
};
struct TypeLibrary {
  GUID id;
  uint32_t name;
  uint16_t major, minor, count;
  const char* texts;           // all names, each ended by 0; the first is empty
  const Arg* args;
  const Type* const* types;
};

// clang-format on

struct ITypeLib;
HRESULT idsOfNames(const Type&, const char16_t* const* names, uint32_t count, int32_t* ids);
HRESULT invoke(const Type&, void* self, int32_t id, uint16_t flags, DISPPARAMS*, VARIANT* result, EXCEPINFO*,
               uint32_t* badArgument);
HRESULT typeInfo(const Type&, ITypeInfo**);
HRESULT typeLibrary(const TypeLibrary&, ITypeLib**);

}  // namespace vr
