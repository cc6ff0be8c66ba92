/*
 * Finds which vtable interfaces of the type library the walked objects answer to, and calls their
 * members by slot with arguments made up from the declared types. designerSlots yields one
 * DesignerSlot per member, and its call sorts each argument with kindOf, fills it from
 * PassedArguments and goes through the type's own call function. The questions about a slot use
 * the same sorting, so a test can tell beforehand which refusal to expect. Slots point into the
 * walk that they came from, which must outlive them unchanged.
 */
#include "designer_slots.h"

#include <algorithm>

#include "model/IReportObject.h"
#include "platform/com/safe_array.h"

namespace vr {
namespace {

enum class SlotArgument { Result, Object, Font, Selection, Handle, Other };

std::string nameIn(const Type& type, uint32_t name) {
  return type.library->texts + name;
}

// The reference counts from 1, so 3 means types[2], and 0 means that there is no type. Callers
// check for 0 first.
const Type& typeOf(const Type& of, const Arg& argument) {
  return *of.library->types[argument.ref - 1];
}

// By-reference is tested first, so an argument that returns an object is a Result and not an
// Object. Selections and handles have no type that tells them apart, so their names decide.
SlotArgument kindOf(const Type& type, const Arg& argument) {
  const std::string name = nameIn(type, argument.name);
  if (argument.type & VT_BYREF) return SlotArgument::Result;
  if (argument.type == VT_DISPATCH && argument.ref)
    return typeOf(type, argument).iid == iidOf<IFontDisp> ? SlotArgument::Font : SlotArgument::Object;
  if (name == "objectList") return SlotArgument::Selection;
  return name == "hWnd" || name == "hDC" ? SlotArgument::Handle : SlotArgument::Other;
}

bool takesAny(const DesignerSlot& slot, std::initializer_list<SlotArgument> kinds) {
  return std::ranges::any_of(slot.arguments(), [&](const Arg& argument) {
    return std::ranges::find(kinds, kindOf(*slot.type, argument)) != kinds.end();
  });
}

// The first in the walk's order wins. If none answers, the pointer is empty and the call gets
// null.
ComPtr<IUnknown> firstWith(const ModelWalk& walk, const GUID& iid) {
  for (const ReachedObject& reached : walk.objects()) {
    ComPtr<IUnknown> found;
    if (reached.object->QueryInterface(iid, found.outVoid()) == S_OK) return found;
  }
  return {};
}

// An array of one element with lower bound 0. The object must be a pointer to an interface derived
// from IDispatch, because the cast does not ask for it.
Variant selectionOf(IUnknown* object) {
  const SAFEARRAYBOUND one{1, 0};
  const int32_t first = 0;
  Variant list;
  list.parray = SafeArrayCreate(VT_DISPATCH, 1, &one);
  list.vt = VT_ARRAY | VT_DISPATCH;
  static_cast<void>(SafeArrayPutElement(list.parray, &first, static_cast<IDispatch*>(object)));
  return list;
}

// A VARIANT result is written over the whole holder, any other into the holder's value, whose
// union members share one address.
void* placeIn(Variant& holder, VarType result) {
  if (result == (VT_VARIANT | VT_BYREF)) return &holder;
  return &holder.byref;
}

}  // namespace

std::string DesignerSlot::name() const {
  return nameIn(*type, type->name) + "." + nameIn(*type, member->name);
}

bool DesignerSlot::takesObjects() const {
  return takesAny(*this, {SlotArgument::Object, SlotArgument::Selection});
}
bool DesignerSlot::takesHandle() const {
  return takesAny(*this, {SlotArgument::Handle});
}
bool DesignerSlot::hasResults() const {
  return takesAny(*this, {SlotArgument::Result});
}

// The raw arguments start as zeros and own nothing, so whatever is left unfilled arrives as 0 or
// null. The held ones own the values and must live until the call is over.
HRESULT DesignerSlot::call(const PassedArguments& passed) const {
  std::vector<VARIANT> raw(member->args);
  std::vector<Variant> held(member->args);  // what the raw ones point to
  for (size_t i = 0; i < raw.size(); ++i) {
    const Arg& argument = arguments()[i];
    switch (kindOf(*type, argument)) {
      case SlotArgument::Result:
        if (passed.results) raw[i].byref = placeIn(held[i], argument.type);
        break;
      case SlotArgument::Font:
      case SlotArgument::Object:
        if (!passed.objects) break;
        held[i] = Variant(firstWith(*passed.objects, typeOf(*type, argument).iid).get());
        raw[i].punkVal = held[i].punkVal;
        break;
      case SlotArgument::Selection:
        if (passed.objects) held[i] = selectionOf(firstWith(*passed.objects, IReportObject::iid).get());
        raw[i] = held[i];
        break;
      case SlotArgument::Handle: raw[i].lVal = passed.handle; break;
      case SlotArgument::Other:
        if (argument.type != VT_BSTR) break;
        held[i] = "x";
        raw[i].bstrVal = held[i].bstrVal;
        break;
    }
  }
  const HRESULT status = type->call(face.get(), member->slot, raw.data());
  // The holder learns its type after the call: a result declared VT_BSTR | VT_BYREF becomes
  // VT_BSTR, so the holder's end frees the string. A VARIANT result has set its own type.
  for (size_t i = 0; i < raw.size(); ++i)  // Results are the caller's to free.
    if (const VarType result = arguments()[i].type; result & VT_BYREF && result != (VT_VARIANT | VT_BYREF))
      held[i].vt = VarType(result & ~VT_BYREF);
  return status;
}

std::vector<DesignerSlot> designerSlots(const ModelWalk& walk) {
  std::vector<DesignerSlot> slots;
  // A second object of the same type adds no slots, but one whose path goes through OpenSubreport
  // does.
  std::set<std::tuple<const Type*, const Type*, bool>> seen;
  const TypeLibrary& library = *walk.objects()[0].type->library;
  for (const ReachedObject& reached : walk.objects())
    for (const Type* type : std::span(library.types, library.count)) {
      const std::tuple kind(reached.type, type, reached.path.find("OpenSubreport") != std::string::npos);
      ComPtr<IUnknown> face;
      // An object that lacks the interface is not noted as seen, so the next one of its type is
      // still asked.
      if (type->kind != TypeVtable || seen.contains(kind) ||
          reached.object->QueryInterface(type->iid, face.outVoid()) != S_OK)
        continue;
      seen.insert(kind);
      for (const Member& member : std::span(type->members, type->count))
        slots.push_back({&reached, type, &member, face});
    }
  return slots;
}

}  // namespace vr
