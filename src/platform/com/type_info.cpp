/*
 * Presents type tables to clients as ITypeInfo and ITypeLib objects. From a type a client can
 * reach the types of its arguments, its interfaces and its library, and from the library its types
 * again; each step makes a new object. All of them share the owner of the table they started from,
 * so tables built at run time live as long as any such object, while constant tables need no
 * owner.
 */
#include "platform/com/type_info.h"

#include "platform/com/object.h"

namespace vr {
namespace {

constexpr uint16_t kDispatchSlots = 7, kUnknownSlots = 3;  // the functions of IDispatch and of IUnknown

// A null list counts as empty; types without parts or events have one.
uint32_t lengthOf(const Type* const* list) {  // ends with null
  uint32_t n = 0;
  while (list && list[n]) ++n;
  return n;
}

// Hands out types and libraries that share their owner: the constant tables have none.
template <class T>
std::shared_ptr<const T> beside(const std::shared_ptr<const void>& owner, const T* table) {
  // The result points at `table` but counts references on `owner`. With an empty owner nothing is
  // counted or freed.
  return {owner, table};
}

class LibraryInfo : public Parts<CCmdTarget, ITypeLib> {
 public:
  explicit LibraryInfo(std::shared_ptr<const TypeLibrary> library) : library_(std::move(library)) {}
  HRESULT GetLibAttr(std::string& name, GUID& guid, uint16_t& major, uint16_t& minor) override {
    name = library_->texts + library_->name;
    guid = library_->id;
    major = library_->major;
    minor = library_->minor;
    return S_OK;
  }
  uint32_t GetTypeInfoCount() override { return library_->count; }
  HRESULT GetTypeInfo(uint32_t index, ComPtr<ITypeInfo>& out) override {
    out = nullptr;
    // A built library may hold foreign types beyond `count`. They are not listed here, but
    // arguments still reach them through their `ref`.
    if (index >= library_->count) return TYPE_E_ELEMENTNOTFOUND;
    out = describeType(beside(library_, library_->types[index]));
    return S_OK;
  }
  HRESULT GetTypeInfoOfGuid(const GUID& guid, ComPtr<ITypeInfo>& out) override {
    // Without a match the index ends at `count`, which GetTypeInfo refuses.
    uint32_t index = 0;
    while (index < library_->count && library_->types[index]->iid != guid) ++index;
    return GetTypeInfo(index, out);
  }

 private:
  std::shared_ptr<const TypeLibrary> library_;
};

class TypeDescription : public Parts<CCmdTarget, ITypeInfo> {
 public:
  explicit TypeDescription(std::shared_ptr<const Type> type) : type_(std::move(type)) {}

  const Type& table() override { return *type_; }

  HRESULT GetTypeAttr(TypeAttributes& out) override {
    out = {name(type_->name), type_->iid, type_->kind, type_->count,
           lengthOf(type_->parts) + lengthOf(type_->events)};
    return S_OK;
  }

  HRESULT GetFuncDesc(uint32_t index, TypeMemberDescription& out) override {
    // `count` also counts the values of an enumeration, so it means members only when `members` is
    // set.
    if (!type_->members || index >= type_->count) return TYPE_E_ELEMENTNOTFOUND;
    const Member& m = type_->members[index];
    bool dispatch = type_->kind != TypeVtable;
    // The table's slots start behind the inherited functions: slot 0 is function 7 of a dual
    // interface but 3 of a TypeVtable one. Assigning the whole description also drops arguments
    // left from an earlier use.
    out = {name(m.name), m.id, m.kind, m.flags,
           uint16_t(m.slot + (dispatch ? kDispatchSlots : kUnknownSlots))};
    // Stays so unless an argument below is marked as the result.
    out.result.type = VT_VOID;
    for (uint32_t i = 0; i < m.args; ++i) {
      const Arg& arg = type_->library->args[m.firstArg + i];
      if (arg.flags & ArgResult)
        out.result = describe(arg);
      else
        out.arguments.push_back(describe(arg));
    }
    return S_OK;
  }

  HRESULT GetVarDesc(uint32_t index, std::string& text, int32_t& value) override {
    if (!type_->values || index >= type_->count) return TYPE_E_ELEMENTNOTFOUND;
    text = name(type_->values[index].name);
    value = type_->values[index].value;
    return S_OK;
  }

  HRESULT GetRefTypeOfImplType(uint32_t index, ComPtr<ITypeInfo>& out) override {
    out = nullptr;
    // Parts and events share one numbering: with two parts, index 2 is the first events interface.
    uint32_t parts = lengthOf(type_->parts);
    if (index >= parts + lengthOf(type_->events)) return TYPE_E_ELEMENTNOTFOUND;
    out = describeType(beside(type_, index < parts ? type_->parts[index] : type_->events[index - parts]));
    return S_OK;
  }

  HRESULT GetIDsOfNames(const char16_t* const* names, uint32_t count, int32_t* ids) override {
    return idsOfNames(*type_, names, count, ids);
  }
  HRESULT Invoke(void* self, int32_t id, uint16_t flags, DISPPARAMS* args, VARIANT* result,
                 EXCEPINFO* exception, uint32_t* badArgument) override {
    return invoke(*type_, self, id, flags, args, result, exception, badArgument);
  }

  HRESULT GetContainingTypeLib(ComPtr<ITypeLib>& out, uint32_t* index) override {
    const TypeLibrary& library = *type_->library;
    // The search compares addresses, which works because `type_` points at the table itself and
    // not at a copy. A type that is not listed gives `count`.
    if (index)
      *index = uint32_t(std::find(library.types, library.types + library.count, type_.get()) - library.types);
    out = ComPtr<ITypeLib>(new LibraryInfo(beside(type_, &library)));
    return S_OK;
  }

 private:
  std::string name(uint32_t offset) const { return type_->library->texts + offset; }

  ArgumentDescription describe(const Arg& arg) const {
    ArgumentDescription d{name(arg.name), arg.type, arg.flags};
    // `ref` counts from 1. Only the type's object is made here, not its members' descriptions, so
    // types that refer to each other do not recurse.
    if (arg.ref) d.meaning = describeType(beside(type_, type_->library->types[arg.ref - 1]));
    // A text's preset is an offset into the library's texts; others hold the value itself.
    // VT_BYREF is masked out so that a pointer to a text is treated alike.
    if (arg.flags & ArgPreset)
      d.preset =
          (arg.type & ~VT_BYREF) == VT_BSTR ? Variant(name(uint32_t(arg.preset))) : Variant(arg.preset);
    return d;
  }

  std::shared_ptr<const Type> type_;
};

}  // namespace

ComPtr<ITypeInfo> describeType(std::shared_ptr<const Type> type) {
  return ComPtr<ITypeInfo>(new TypeDescription(std::move(type)));
}

// Only for tables that outlive every client, since the object gets no owner; others go through
// describeType. The caller receives the reference that detach gives up.
HRESULT typeInfo(const Type& type, ITypeInfo** out) {
  if (!out) return E_POINTER;
  *out = describeType(beside({}, &type)).detach();
  return S_OK;
}

HRESULT typeLibrary(const TypeLibrary& library, ITypeLib** out) {
  if (!out) return E_POINTER;
  *out = ComPtr<ITypeLib>(new LibraryInfo(beside({}, &library))).detach();
  return S_OK;
}

}  // namespace vr
