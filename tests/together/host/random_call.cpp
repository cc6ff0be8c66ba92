/*
 * Walks through an object model by its own type tables: take an object, find its interfaces, pick
 * a member, make up arguments, call it, and go on with the object it gives. Arguments are chosen
 * by declared type and, for texts, by the names of member and argument. Objects that calls return
 * are kept in a small pool, which supplies later arguments and other starting points. A call can
 * set off events that start another walk on the same pool, so nothing may rely on the pool staying
 * as it was.
 */
#include "random_call.h"

#include <algorithm>
#include <span>

#include "client/handle.h"
#include "platform/com/interfaces.h"
#include "platform/com/safe_array.h"
#include "platform/com/type_info.h"

namespace vr {
namespace {

// What a text may be, by a part of the names of its member and its argument. The first row that fits counts.
constexpr struct {
  // Sought anywhere in "Interface.Member argument", with case. Narrow parts must stand above wide
  // ones: a topic with "pFileName" also contains "FileName" and "Name", and would get other texts
  // if those rows came first.
  std::string_view part;
  std::array<const char*, 6> texts;  // null: the first one
} kTexts[] = {
    {"DllName", {"XQSODBC.DLL"}},
    {"Server", {"../orders.db"}},
    {"Connection", {"../orders.db"}},
    {"ImportSubreport", {"../plain.rpt", "../mixed.rpt"}},
    {"pFileName", {"../plain.rpt", "../mixed_data.rpt", "saved1.rpt"}},
    {"FileName", {"exported1", "exported2"}},
    {"path", {"saved1.rpt", "saved2.rpt"}},
    {"Location", {"Orders", "Customers", "Products"}},
    {"TableName", {"Orders", "Customers"}},
    {" Name", {"New", "Amount", "So far", "Least", "id"}},
    {"Formula", {"{Orders.quantity} > 3", "Sum ({@Amount})", "PageNumber", "1 +", "Previous ({Orders.id})"}},
    {"bstrText", {"Brasil", "1", "Helmet"}},
    {"ield", {"{Orders.id}", "{Orders.day}", "{Customers.country}", "{@Amount}", "{Orders.product}"}},
    {"name", {"Amount", "GH1", "So far", "Least", "id"}},
    {"Name", {"Amount", "D", "So far", "Least", "country"}},
    {"", {"", "Text", "{Orders.id}", "Größe", "{@Amount}", "All"}},
};
// 1 takes three of the fourteen places and 2 takes two, so many indexes hit something. 0, -1 and
// 2000 try the edges.
constexpr int32_t kNumbers[] = {0, 1, 1, 1, 2, 2, 3, 4, 5, 9, 60, 240, 2000, -1};
constexpr double kFractions[] = {0, 0.5, 1, 2, 12, -1};

// These start other programs, or send letters.
constexpr std::string_view kLeftOut[] = {"IExportOptions.DestinationType"};

// A name is an offset into one block of texts that the library's types share, and runs to the next
// null character.
std::string nameIn(const Type& type, uint32_t name) {
  return type.library->texts + name;
}
std::string nameOf(const Type& type, const Member& member) {
  return nameIn(type, type.name) + "." + nameIn(type, member.name);
}
std::span<const Arg> argumentsOf(const Type& type, const Member& member) {
  return {type.library->args + member.firstArg, member.args};
}
// References count from 1, with 0 for none: a ref of 3 means types[2].
const Type* meaningOf(const Type& type, const Arg& argument) {
  return argument.ref ? type.library->types[argument.ref - 1] : nullptr;
}
// Tests the last argument alone, where an object comes back. The count is checked first, as back()
// of an empty span is undefined.
bool leadsOn(const Type& type, const Member& member) {
  return member.args && argumentsOf(type, member).back().type == (VT_DISPATCH | VT_BYREF);
}

// The pointers lead into the type's own table. With leadingOn the list may be empty, and the
// caller then asks again without it.
std::vector<const Member*> membersOf(const Type& type, bool leadingOn) {
  std::vector<const Member*> members;
  for (const Member& member : std::span(type.members, type.count))
    if ((!leadingOn || leadsOn(type, member)) && !std::ranges::count(kLeftOut, nameOf(type, member)))
      members.push_back(&member);
  return members;
}

// The interface by its name first, then those for design hosts.
std::vector<const Type*> typesOf(IUnknown* object) {
  std::vector<const Type*> types;
  const ComPtr<IDispatch> named = ComPtr<IUnknown>(object).as<IDispatch>();
  ComPtr<ITypeInfo> info;
  // An object without a dual interface gets an empty list, which ends the walk in Make.
  if (!named || failed(named->GetTypeInfo(0, 0, info.out())) || info->table().kind != TypeDual) return types;
  types.push_back(&info->table());
  const TypeLibrary& library = *types[0]->library;
  for (const Type* type : std::span(library.types, library.count)) {
    ComPtr<IUnknown> face;
    // The table declares what could exist; the object itself decides by answering for the
    // interface. The pointer is just a test and is released after each pass.
    if (type->kind == TypeVtable && type->call && object->QueryInterface(type->iid, face.outVoid()) == S_OK)
      types.push_back(type);
  }
  return types;
}

Variant listOf(IUnknown* object) {
  const SAFEARRAYBOUND one{1, 0};
  const int32_t first = 0;
  Variant list;
  list.parray = SafeArrayCreate(VT_DISPATCH, 1, &one);
  list.vt = VT_ARRAY | VT_DISPATCH;
  // For an array of interfaces the pointer itself is passed, not its address. The array takes its
  // own reference, so the temporary one may go.
  static_cast<void>(SafeArrayPutElement(list.parray, &first, ComPtr<IUnknown>(object).as<IDispatch>().get()));
  return list;
}

}  // namespace

Variant RandomCall::textFor(const std::string& topic) {
  const auto row =
      std::ranges::find_if(kTexts, [&](const auto& one) { return topic.find(one.part) != topic.npos; });
  // A row with fewer than six texts is filled up with nulls, which favours its first. For
  // "FileName", index 1 gives "exported2" and the other five give "exported1".
  const char* text = row->texts[chance_.below(row->texts.size())];
  return text ? text : row->texts[0];
}

// The pointer is borrowed from the pool, and null if that is empty. Whoever needs it across a call
// must take a reference, since a nested walk may replace the entry or Forget may clear it.
IUnknown* RandomCall::known() {
  return known_.empty() ? nullptr : known_[chance_.below(known_.size())].get();
}

Variant RandomCall::anything(const std::string& topic) {
  if (topic.ends_with("objectList")) return listOf(known());
  // Of eight draws, one leaves the argument out, one gives a boolean, one an object, two a number
  // and three a text.
  switch (chance_.below(8)) {
    case 0: return Variant::missing();
    case 1: return chance_.oneIn(2);
    case 2: return ComPtr<IUnknown>(known()).as<IDispatch>().get();
    case 3:
    case 4: return chance_.any(kNumbers);
    default: return textFor(topic);
  }
}

Variant RandomCall::argumentFor(const Type& type, const Member& member, const Arg& argument) {
  const std::string topic = nameOf(type, member) + " " + nameIn(type, argument.name);
  const Type* const meaning = meaningOf(type, argument);
  Variant value;
  switch (const VarType kind = VarType(argument.type & ~VT_BYREF)) {
    case VT_VARIANT: return anything(topic);
    case VT_BSTR: return textFor(topic);
    case VT_BOOL: return chance_.oneIn(2);
    case VT_R8: return chance_.any(kFractions);
    case VT_DATE: return Variant::date(45'000 + chance_.below(600));
    case VT_DISPATCH:
    case VT_UNKNOWN:
      // The one that fits, if there is any among some.
      for (int tries = 0; tries < 20 && !value.punkVal && !known_.empty(); ++tries)
        static_cast<void>(known()->QueryInterface(meaning ? meaning->iid : IDispatch::iid,
                                                  reinterpret_cast<void**>(&value.punkVal)));
      value.vt = kind;
      return value;
    default:
      // A random number could happen to be the handle of a real window or device context.
      if (topic.ends_with("hWnd") || topic.ends_with("hDC")) return 0;
      value = chance_.any(kNumbers);
      // Nine times in ten an enum gets one of its declared values; otherwise the plain number
      // stays, which may lie outside the enum.
      if (meaning && meaning->kind == TypeEnum && !chance_.oneIn(10))
        value = meaning->values[chance_.below(meaning->count)].value;
      static_cast<void>(value.changeType(kind));
      return value;
  }
}

ComPtr<IUnknown> RandomCall::call(IUnknown* object, const Type& type, const Member& member) {
  ComPtr<IUnknown> face;
  // The slot counts within this very interface, so the call needs that pointer and not just any of
  // the object.
  client::check(object->QueryInterface(type.iid, face.outVoid()));
  const std::span<const Arg> arguments = argumentsOf(type, member);
  std::vector<VARIANT> raw(member.args);
  std::vector<Variant> held(member.args);  // what the raw ones point to
  for (size_t i = 0; i < raw.size(); ++i) {
    const bool isResult = arguments[i].type & VT_BYREF;
    if (!isResult || arguments[i].flags & ArgIn) held[i] = argumentFor(type, member, arguments[i]);
    // A plain copy of the structure without a reference of its own; held remains the owner and
    // frees it once.
    if (!isResult)
      raw[i] = held[i];
    else if (arguments[i].type == (VT_VARIANT | VT_BYREF))
      raw[i].byref = &held[i];
    else
      raw[i].byref = &held[i].byref;
  }
  const HRESULT status = type.call(face.get(), member.slot, raw.data());
  ComPtr<IUnknown> found;
  for (size_t i = 0; i < raw.size(); ++i) {  // Results are the caller's to free.
    if (!(arguments[i].type & VT_BYREF)) continue;
    // A result was written as a bare value, so its type is set afterwards, and held then frees the
    // string or object when it goes. A VARIANT result brings its own type.
    if (arguments[i].type != (VT_VARIANT | VT_BYREF)) held[i].vt = VarType(arguments[i].type & ~VT_BYREF);
    if (held[i].vt == VT_DISPATCH || held[i].vt == VT_UNKNOWN) found = ComPtr<IUnknown>(held[i].punkVal);
  }
  // Checked only after the loop: a failed call may have written results too, and they need an
  // owner before this throws.
  client::check(status);
  return found;
}

void RandomCall::Make(IUnknown* from, const std::function<void(const std::string&)>& tell) {
  ComPtr<IUnknown> object(from);
  // One time in four the walk starts from a pooled object instead. The reference keeps it alive
  // even if a nested call empties the pool.
  if (IUnknown* other = known(); other && chance_.oneIn(4)) object = ComPtr<IUnknown>(other);
  for (uint32_t left = 1 + chance_.below(6); object && left; --left) {
    const std::vector<const Type*> types = typesOf(object.get());
    if (types.empty()) return;
    // Two times in three the main interface, otherwise any, the main one included. With three
    // interfaces the main one thus gets seven calls in nine.
    const Type& type = *types[chance_.oneIn(3) ? chance_.below(types.size()) : 0];
    // While steps remain, members that return an object are preferred. With left at 3 that makes
    // two steps onward and then a call of any kind. A call that returns no object ends the walk
    // early.
    std::vector<const Member*> members = membersOf(type, /*leadingOn=*/left > 1);
    if (members.empty()) members = membersOf(type, /*leadingOn=*/false);
    const Member& member = *members[chance_.below(members.size())];
    tell(nameOf(type, member));
    object = call(object.get(), type, member);
    if (object) keep(object);
  }
}

// Few, so that reports that nobody has open can end.
void RandomCall::keep(const ComPtr<IUnknown>& object) {
  // From the thirteenth object on, each new one pushes out a random one, so an old object can stay
  // for long.
  constexpr size_t kMostKnown = 12;
  if (known_.size() < kMostKnown)
    known_.push_back(object);
  else
    known_[chance_.below(kMostKnown)] = object;
}

}  // namespace vr
