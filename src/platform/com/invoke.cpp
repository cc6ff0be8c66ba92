// IDispatch by table: finds the member, gives every declared argument a slot of its type, calls, hands back
// results.
#include "platform/base/error.h"
#include "platform/base/text.h"
#include "platform/com/error_info.h"
#include "platform/com/type_table.h"
#include "platform/com/variant.h"

namespace vr {
namespace {

constexpr int32_t kNameId = -800,      // the member "Name" (model/ids.vri)
    kNameAlias = int32_t(0x80010000);  // hosts ask for an object's name by the alias

const char* nameIn(const Type& type, uint32_t offset) {
  return type.library->texts + offset;
}

// Calls visit with each member that the id or name may mean, in slot order, until it answers true.
template <class Visit>
const Member* findMember(const Type& type, uint32_t hash, bool byName, Visit visit) {
  if (!type.index) {
    for (uint32_t i = 0; i < type.count; ++i)
      if (visit(type.members[i])) return &type.members[i];
    return nullptr;
  }
  uint32_t size = memberSlots(type.count), at = hash;
  const uint16_t* slots = type.index + (byName ? size : 0);
  for (uint16_t found; (found = slots[at & (size - 1)]); ++at)
    if (visit(type.members[found - 1])) return &type.members[found - 1];
  return nullptr;
}

const Member* findMember(const Type& type, int32_t id, uint16_t flags) {
  constexpr uint8_t kFlagOf[] = {DISPATCH_METHOD, DISPATCH_PROPERTYGET, DISPATCH_PROPERTYPUT,
                                 DISPATCH_PROPERTYPUTREF};
  return findMember(type, idHash(id), /*byName=*/false,
                    [=](const Member& m) { return m.id == id && flags & kFlagOf[m.kind]; });
}

// The arguments of one call. A slot borrows what the client gave when the types agree; else `held` owns a
// converted value, or the place that the method fills before the client's own place gets it.
class Arguments {
 public:
  Arguments(const Type& type, const Member& member)
      : type_(type), declared_(type.library->args + member.firstArg) {
    count_ = member.args;
    inputs_ = count_ - (count_ && declared_[count_ - 1].flags & ArgResult);
  }
  ~Arguments() {
    for (; held_; held_ = previous_[held_ - 1]) static_cast<void>(VariantClear(&values_[held_ - 1]));
  }
  Arguments(const Arguments&) = delete;

  uint32_t inputs() const { return inputs_; }
  VARIANT* slots() { return slots_; }

  HRESULT bind(const DISPPARAMS& given, uint32_t* badArgument) {
    uint32_t positional = given.cArgs - given.cNamedArgs;
    if (given.cNamedArgs > given.cArgs || given.cArgs > inputs_) return DISP_E_BADPARAMCOUNT;
    for (uint32_t i = 0; i < inputs_; ++i)
      given_[i] = i < positional ? &given.rgvarg[given.cArgs - 1 - i] : nullptr;
    for (uint32_t i = 0; i < given.cNamedArgs; ++i) {
      int32_t id = given.rgdispidNamedArgs[i];
      uint32_t at = id == DISPID_PROPERTYPUT ? inputs_ - 1 : uint32_t(id);
      if (at >= inputs_ || given_[at]) return refuse(DISP_E_PARAMNOTFOUND, i, badArgument);
      given_[at] = &given.rgvarg[i];
    }
    for (uint32_t i = 0; i < inputs_; ++i) {
      const Arg& arg = declared_[i];
      VARIANT* from = given_[i];
      if (from && ((from->vt == arg.type && !arg.ref && isRead(arg)) ||
                   (arg.type == VT_VARIANT && !isMissing(*from) && !isVariableWithValue(*from))))
        slots_[i] = *from;
      else if (HRESULT h = !from || isMissing(*from) ? omit(i) : convert(i, *from); failed(h))
        return from ? refuse(h, uint32_t(from - given.rgvarg), badArgument) : h;
    }
    return S_OK;
  }

  // The method writes its result straight into the client's VARIANT, which gets its type when the call
  // succeeded.
  void bindResult(VARIANT* result) {
    VariantInit(result);
    if (count_ == inputs_) return;
    VARIANT& slot = slots_[inputs_];
    slot.vt = declared_[inputs_].type;
    slot.byref = placeIn(*result, resultType());
  }
  void nameResult(VARIANT* result) const {
    if (count_ > inputs_ && resultType() != VT_VARIANT) result->vt = resultType();
  }
  VarType resultType() const {
    return count_ > inputs_ ? declared_[inputs_].type & ~VT_BYREF : VarType(VT_EMPTY);
  }

  HRESULT handBack() {  // what the method wrote into our places goes into the client's
    for (uint16_t i = held_; i; i = previous_[i - 1]) {
      VARIANT* to = given_[i - 1];
      if (!(declared_[i - 1].flags & ArgOut) || !to || !(to->vt & VT_BYREF)) continue;
      if (VarType base = declared_[i - 1].type & ~VT_BYREF; base != VT_VARIANT) values_[i - 1].vt = base;
      if (HRESULT h = VariantStoreInd(to, &values_[i - 1]); failed(h)) return h;
    }
    return S_OK;
  }

 private:
  static bool isMissing(const VARIANT& v) {
    return v.vt == VT_ERROR && v.scode == int32_t(DISP_E_PARAMNOTFOUND);
  }
  // Scripts pass their variables by reference. A method gets the value, but for an array and for nothing:
  // there the reference can mean something of its own.
  static bool isVariableWithValue(const VARIANT& v) {
    if (v.vt != (VT_BYREF | VT_VARIANT) || !v.byref) return false;
    const VarType held = v.pvarVal->vt;
    return held > VT_NULL && !(held & (VT_BYREF | VT_ARRAY));
  }
  // Whether the method reads the argument, and does not only write it.
  static bool isRead(const Arg& arg) { return arg.flags & ArgIn || !(arg.type & VT_BYREF); }
  static HRESULT refuse(HRESULT h, uint32_t index, uint32_t* badArgument) {
    if (badArgument) *badArgument = index;
    return h;
  }
  static void* placeIn(VARIANT& v, VarType type) {
    return type == VT_VARIANT || type == VT_DECIMAL ? static_cast<void*>(&v) : &v.llVal;
  }
  VARIANT& hold(uint32_t i) {
    VariantInit(&values_[i]);
    previous_[i] = std::exchange(held_, uint16_t(i + 1));
    return values_[i];
  }
  void lend(uint32_t i) {  // the held value, or its place where the method takes a pointer
    VarType type = declared_[i].type;
    if (type & VT_BYREF) {
      slots_[i].byref = placeIn(values_[i], type & ~VT_BYREF);
      slots_[i].vt = type;
    } else {
      slots_[i] = values_[i];
    }
  }
  const Type* interfaceOf(const Arg& arg) const {
    const Type* meant = arg.ref ? type_.library->types[arg.ref - 1] : nullptr;
    return meant && meant->kind != TypeEnum && meant->kind != TypeAlias ? meant : nullptr;
  }

  // Fills in an argument that the client leaves out.
  HRESULT omit(uint32_t i) {
    const Arg& arg = declared_[i];
    VarType base = arg.type & ~VT_BYREF;
    if (!(arg.flags & (ArgOptional | ArgPreset)) && isRead(arg)) return DISP_E_PARAMNOTOPTIONAL;
    VARIANT& value = hold(i);
    if (arg.flags & ArgPreset) {
      Variant preset = base == VT_BSTR ? Variant(nameIn(type_, uint32_t(arg.preset))) : Variant(arg.preset);
      if (HRESULT h = VariantChangeType(&value, &preset, 0, base == VT_VARIANT ? VarType(VT_I4) : base);
          failed(h))
        return h;
    } else if (base == VT_VARIANT) {
      value.vt = VT_ERROR;
      value.scode = int32_t(DISP_E_PARAMNOTFOUND);
    } else {
      value.decVal = {};
      value.vt = base;
    }
    lend(i);
    return S_OK;
  }

  // Gives the method the client's value in the declared type. An object is asked for its interface even where
  // the types agree. What the method only writes gets a place of ours: handBack frees what the client's
  // holds.
  HRESULT convert(uint32_t i, const VARIANT& from) {
    const Arg& arg = declared_[i];
    VarType base = arg.type & ~VT_BYREF;
    const Type* wanted = interfaceOf(arg);
    if (from.vt == arg.type && !wanted && isRead(arg)) {
      slots_[i] = from;
      return S_OK;
    }
    VARIANT& value = hold(i);
    if (isRead(arg)) {
      HRESULT h = base == VT_VARIANT                          ? VariantCopyInd(&value, &from)
                  : base == VT_DISPATCH || base == VT_UNKNOWN ? askFor(wanted, base, from, value)
                                                              : VariantChangeType(&value, &from, 0, base);
      if (failed(h)) return h;
    } else if (base != VT_VARIANT) {
      value.decVal = {};
      value.vt = base;
    }
    lend(i);
    return S_OK;
  }

  // An object is asked for the interface that the method was declared with: it may be anybody's.
  HRESULT askFor(const Type* wanted, VarType base, const VARIANT& from, VARIANT& value) {
    Variant object;
    if (HRESULT h = VariantCopyInd(&object, &from); failed(h)) return h;
    if (object.vt != VT_DISPATCH && object.vt != VT_UNKNOWN) return DISP_E_TYPEMISMATCH;
    void* found = nullptr;
    const GUID& iid = wanted ? wanted->iid : base == VT_DISPATCH ? IDispatch::iid : IUnknown::iid;
    if (object.punkVal && failed(object.punkVal->QueryInterface(iid, &found))) return DISP_E_TYPEMISMATCH;
    value.vt = base;
    value.byref = found;
    return S_OK;
  }

  const Type& type_;
  const Arg* declared_;
  uint32_t count_, inputs_;
  uint16_t held_ = 0;  // 1 + the last held value's index; previous_ leads to the one before
  // Room for as many arguments as Member::args can count. Not initialised: a call touches only those it has.
  uint8_t previous_[256];
  VARIANT* given_[256];
  VARIANT slots_[256], values_[256];
};

// The thread's error information says more than a status.
HRESULT describeFailure(HRESULT status, EXCEPINFO* exception) {
  ComPtr<IErrorInfo> info;
  static_cast<void>(GetErrorInfo(0, info.out()));
  if (!exception) {
    static_cast<void>(SetErrorInfo(0, info.get()));  // for a caller that looks there
    return status;
  }
  *exception = {};
  exception->scode = status;
  if (info) {
    static_cast<void>(info->GetSource(&exception->source));
    static_cast<void>(info->GetDescription(&exception->description));
    static_cast<void>(info->GetHelpFile(&exception->helpFile));
    static_cast<void>(info->GetHelpContext(&exception->helpContext));
  }
  return DISP_E_EXCEPTION;
}

HRESULT callMember(const Type& type, void* self, uint16_t member, VARIANT* slots) try {
  return type.call(self, member, slots);
} catch (const COleDispatchException& e) {
  return raiseError(e.status, {type.iid, e.description, e.source, e.helpFile, e.helpContext});
} catch (const COleException& e) {
  return e.status;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
} catch (const std::exception&) {
  return E_FAIL;
}

}  // namespace

HRESULT idsOfNames(const Type& type, const char16_t* const* names, uint32_t count, int32_t* ids) try {
  if (!names || !ids || !count || std::count(names, names + count, nullptr)) return E_INVALIDARG;
  std::fill(ids, ids + count, DISPID_UNKNOWN);
  std::string name = fromUtf16(names[0]);
  // A property's get and put share name and id, but only the put names its value.
  const Arg* args = type.library->args;
  uint32_t found = 0;
  findMember(type, nameHash(name.c_str()), /*byName=*/true, [&](const Member& m) {
    if (!equalNames(nameIn(type, m.name), name)) return false;
    ids[0] = m.id;
    found = 1;
    for (uint32_t i = 1; i < count; ++i) {
      std::string argument = fromUtf16(names[i]);
      for (uint8_t a = 0; a < m.args && ids[i] == DISPID_UNKNOWN; ++a)
        if (!(args[m.firstArg + a].flags & ArgResult) &&
            equalNames(nameIn(type, args[m.firstArg + a].name), argument))
          ids[i] = a;
      found += ids[i] != DISPID_UNKNOWN;
    }
    return found == count;
  });
  return std::find(ids, ids + count, DISPID_UNKNOWN) == ids + count ? S_OK : DISP_E_UNKNOWNNAME;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

HRESULT invoke(const Type& type, void* self, int32_t id, uint16_t flags, DISPPARAMS* given, VARIANT* result,
               EXCEPINFO* exception, uint32_t* badArgument) {
  if (!given) return E_INVALIDARG;
  const Member* member = findMember(type, id == kNameAlias ? kNameId : id, flags);
  if (!member || !type.call) return DISP_E_MEMBERNOTFOUND;
  Arguments arguments(type, *member);

  // report.Sections(1): a property without arguments answers a collection, whose default member takes them.
  if (member->kind == MemberGet && given->cArgs && !arguments.inputs() &&
      arguments.resultType() == VT_DISPATCH) {
    Variant collection;
    DISPPARAMS none{};
    if (HRESULT h = invoke(type, self, id, DISPATCH_PROPERTYGET, &none, &collection, exception, badArgument);
        failed(h))
      return h;
    if (!collection.pdispVal) return DISP_E_BADPARAMCOUNT;
    return collection.pdispVal->Invoke(DISPID_VALUE, GUID(), 0, flags, given, result, exception, badArgument);
  }

  if (HRESULT h = arguments.bind(*given, badArgument); failed(h)) return h;
  VARIANT unwanted;
  VARIANT* answer = result ? result : &unwanted;
  arguments.bindResult(answer);
  clearErrorInfo();
  HRESULT status = callMember(type, self, uint16_t(member - type.members), arguments.slots());
  if (failed(status)) {
    VariantInit(answer);
    return describeFailure(status, exception);
  }
  arguments.nameResult(answer);
  if (!result) static_cast<void>(VariantClear(&unwanted));
  if (HRESULT h = arguments.handBack(); failed(h)) return h;
  return status;
}

}  // namespace vr
