#include "support/model_walk.h"

#include <algorithm>
#include <limits>

#include "platform/base/text.h"
#include "platform/com/dispatch.h"
#include "platform/com/font.h"
#include "platform/com/type_info.h"

namespace vr {
namespace {

std::string textOf(const Type& type, uint32_t text) {
  return type.library->texts + text;
}

constexpr double kNoNumber = std::numeric_limits<double>::quiet_NaN();

// Some properties have a value for each of several fields; the walk asks for the first.
bool hasIndex(const ReachedObject& object, const Member& member) {
  const auto arguments = object.argumentsOf(member);
  return arguments.size() == 2 && !(arguments[0].type & VT_BYREF);
}

Variant valueOf(const ReachedObject& object, const Member& member) {
  Variant value;
  const HRESULT status = hasIndex(object, member)
                             ? callMember(object.object.get(), member.id, DISPATCH_PROPERTYGET, {1}, &value)
                             : callMember(object.object.get(), member.id, DISPATCH_PROPERTYGET, {}, &value);
  static_cast<void>(status);  // Who may not ask now gets an empty value.
  return value;
}

HRESULT putInto(const ReachedObject& object, const Member& member, const Variant& value) {
  const uint16_t how = member.kind == MemberPut ? DISPATCH_PROPERTYPUT : DISPATCH_PROPERTYPUTREF;
  if (hasIndex(object, member)) return callMember(object.object.get(), member.id, how, {1, value});
  return callMember(object.object.get(), member.id, how, {value});
}

std::string textOf(const Variant& value) {
  Variant name;
  if (value.vt != VT_DISPATCH) return value.text();
  return value.pdispVal && succeeded(getProperty(value.pdispVal, "Name", name)) ? name.text() : "";
}

std::string shown(const Variant& value) {
  return std::to_string(value.vt) + ":" + textOf(value);
}

const Type* meaningOf(const ReachedObject& object, const Member& member) {
  const uint16_t meaning = object.argumentsOf(member).back().ref;
  return meaning ? object.type->library->types[meaning - 1] : nullptr;
}

// What else a property may be, as its type tells.
std::vector<Variant> otherValues(const Variant& now, const Type* meaning) {
  if (meaning && meaning->kind == TypeEnum) {
    std::vector<Variant> others;
    for (const EnumMember& one : std::span(meaning->values, meaning->count))
      if (one.value != now.lVal) others.emplace_back(one.value);
    return others;
  }
  switch (now.vt) {
    case VT_BOOL: return {now.boolVal == VARIANT_FALSE};
    case VT_BSTR: return {now.text() + "2", "2", "5 + 1"};
    case VT_R8: return {now.dblVal + 1};
    case VT_DATE: return {Variant::date(now.dblVal + 1)};
    case VT_CY:
    case VT_I2:
    case VT_I4:
    case VT_UI4: {
      Variant number = now;
      static_cast<void>(number.changeType(VT_I4));
      return {number.lVal + 60, number.lVal + 1, number.lVal - 1, number.lVal - 60};
    }
    default: return {};
  }
}

bool isPut(const Member& member) {
  return member.kind == MemberPut || member.kind == MemberPutRef;
}

// Fields by which records, and those by which groups are sorted.
std::vector<Variant> fieldsAmong(const std::vector<ReachedObject>& objects) {
  std::vector<Variant> fields;
  for (const ReachedObject& one : objects)
    if (one.name() == "IDatabaseFieldDefinition" || one.name() == "ISummaryFieldDefinition")
      fields.emplace_back(one.object.get());
  return fields;
}

// Values that its type can hold; few properties take all of them.
std::vector<Variant> valuesFor(const ReachedObject& object, const Member& member,
                               const std::vector<ReachedObject>& all) {
  std::vector<Variant> values;
  if (const Type* meaning = meaningOf(object, member); meaning && meaning->kind == TypeEnum) {
    for (const EnumMember& one : std::span(meaning->values, meaning->count)) values.emplace_back(one.value);
    for (const int32_t none : {-1, 99}) values.emplace_back(none);
    return values;
  }
  if (member.kind == MemberPutRef) {
    const ComPtr<IFont> font =
        OleCreateFontIndirect({.name = "Courier New", .size = CURRENCY{140'000}, .italic = true});
    return {static_cast<IDispatch*>(font.as<IFontDisp>().get())};
  }
  const std::string name = object.nameOf(member);
  if (name.ends_with("Color")) return {0, 0x804020, -1};
  if (name == "IFontDisp.Name") return {"Courier New", "Größe"};
  if (name.ends_with(".Name"))  // No two objects have the same.
    return {valueOf(object, member).text() + "2", "5 + 1", ""};
  if (name.ends_with("Weight")) return {400, 700};
  if (name.ends_with("Charset")) return {0, 2, 238};
  switch (object.argumentsOf(member).back().type) {
    case VT_BOOL: return {true, false};
    case VT_BSTR:
      return {"",           "Größe \"XL\"", "5 + 1",      "{Orders.Id} > 2",
              "two\nlines", " blanks ",     "Ω, 日本, 😀", std::string(300, 'w')};
    case VT_DATE:
      return {Variant::date(45'000), Variant::date(36'526), Variant::date(1e9), Variant::date(kNoNumber)};
    case VT_CY: return {CURRENCY{90'000}, CURRENCY{140'000}, CURRENCY{-10'000}};
    case VT_R8: return {0.0, 0.5, 12.0, -1.0, 1e300, kNoNumber};
    case VT_DISPATCH: return fieldsAmong(all);
    case VT_VARIANT: return {"{Orders.Id}", "{Customers.Name}", "Größe", 5, -5, true};
    case VT_I4: return {0, 1, 2, 20, 240, 1440, -1, INT32_MAX, INT32_MIN};
    default: return {0, 1, 2, 20, 240, 1440, -1, INT16_MAX};
  }
}

}  // namespace

// ---- What there is

std::string ReachedObject::name() const {
  return textOf(*type, type->name);
}

std::string ReachedObject::nameOf(const Member& member) const {
  return name() + "." + textOf(*type, member.name);
}

int32_t ReachedObject::idOf(const Member& member) const {
  const std::u16string name = toUtf16(textOf(*type, member.name));
  const char16_t* names[] = {name.c_str()};
  int32_t id = 0;
  return object->GetIDsOfNames({}, names, 1, 0, &id) == S_OK ? id : INT32_MIN;
}

std::span<const Arg> ReachedObject::argumentsOf(const Member& member) const {
  return {type->library->args + member.firstArg, member.args};
}

void ModelWalk::visit(std::string path, ComPtr<IDispatch> object) {
  ComPtr<ITypeInfo> info;
  if (!object || failed(object->GetTypeInfo(0, 0, info.out()))) return;
  if (!seen_.insert(object.as<IUnknown>().get()).second) return;
  const ReachedObject reached{std::move(path), &info->table(), std::move(object)};
  objects_.push_back(reached);
  for (const Member& member : reached.members()) {
    const std::string name = textOf(*reached.type, member.name);
    const auto arguments = reached.argumentsOf(member);
    const bool leadsOn =
        member.kind == MemberGet ? name != "Parent" && name != "_NewEnum" : name == "OpenSubreport";
    if (!leadsOn) continue;
    if (name == "Item") {
      Variant count;
      static_cast<void>(getProperty(reached.object.get(), "Count", count));
      for (int32_t n = 1; n <= count.lVal; ++n)
        follow(reached, member, {n}, name + "(" + std::to_string(n) + ")");
    } else if (arguments.size() == 1 && arguments[0].type == (VT_DISPATCH | VT_BYREF)) {
      follow(reached, member, {}, name);
    }
  }
}

void ModelWalk::follow(const ReachedObject& from, const Member& member,
                       std::initializer_list<Variant> arguments, const std::string& name) {
  Variant result;
  const HRESULT called =
      callMember(from.object.get(), member.id, DISPATCH_METHOD | DISPATCH_PROPERTYGET, arguments, &result);
  if (called == S_OK && result.vt == VT_DISPATCH)
    visit(from.path + "." + name, ComPtr<IDispatch>(result.pdispVal));
}

// ---- Properties

void ModelWalk::forEachProperty(
    const std::function<void(const ReachedObject&, const Member&)>& visitProperty) const {
  for (const ReachedObject& object : objects_)
    for (const Member& member : object.members())
      if (member.kind == MemberPut && member.args == 1) visitProperty(object, member);
}

std::map<std::string, std::string> ModelWalk::valuesOf(const ReachedObject& object) const {
  std::map<std::string, std::string> values;
  for (const Member& member : object.members()) {
    const std::string name = textOf(*object.type, member.name);
    if (member.kind != MemberGet || name == "_NewEnum" || name == "Item") continue;
    if (name == "SQLQueryString") continue;  // It asks people for the values of parameters.
    values[object.path + " " + object.nameOf(member)] = shown(valueOf(object, member));
  }
  return values;
}

std::map<std::string, std::string> ModelWalk::values() const {
  std::map<std::string, std::string> values;
  for (const ReachedObject& object : objects_) values.merge(valuesOf(object));
  return values;
}

std::set<std::string> ModelWalk::missedTypes() const {
  std::set<std::string> missed;
  const TypeLibrary& library = *objects_.at(0).type->library;
  for (const Type* type : std::span(library.types, library.count))
    if (type->kind == TypeDual && std::ranges::any_of(std::span(type->members, type->count), isPut))
      missed.insert(textOf(*type, type->name));
  for (const ReachedObject& object : objects_) missed.erase(object.name());
  return missed;
}

std::set<std::string> ModelWalk::changeAll() const {
  std::set<std::string> refused, changed;
  forEachProperty([&](const ReachedObject& object, const Member& member) {
    const std::string name = object.nameOf(member);
    const Variant now = valueOf(object, member);
    for (const Variant& other : otherValues(now, meaningOf(object, member))) {
      const HRESULT put = callMember(object.object.get(), member.id, DISPATCH_PROPERTYPUT, {other});
      if (put != S_OK || shown(valueOf(object, member)) == shown(now)) continue;
      changed.insert(name);
      return;
    }
    refused.insert(name);
  });
  for (const std::string& name : changed) refused.erase(name);
  return refused;
}

std::string ModelWalk::changeOne(uint32_t number, const std::set<std::string>& leftOut) const {
  std::map<std::string, std::vector<std::pair<const ReachedObject*, const Member*>>> all;
  forEachProperty([&](const ReachedObject& object, const Member& member) {
    const std::string name = object.nameOf(member);
    if (!leftOut.contains(object.name()) && !leftOut.contains(name)) all[name].emplace_back(&object, &member);
  });
  const auto draw = [&](size_t count) {
    const size_t drawn = number % count;
    number /= uint32_t(count);
    return ptrdiff_t(drawn);
  };
  const auto& places = std::next(all.begin(), draw(all.size()))->second;
  const auto& [object, member] = places[size_t(draw(places.size()))];
  const std::vector<Variant> others = otherValues(valueOf(*object, *member), meaningOf(*object, *member));
  const std::string name = object->path + " " + object->nameOf(*member);
  if (others.empty()) return name + " stays";
  const Variant& other = others[size_t(draw(others.size()))];
  const HRESULT put = callMember(object->object.get(), member->id, DISPATCH_PROPERTYPUT, {other});
  return name + " = " + textOf(other) + (put == S_OK ? "" : " is refused");
}

std::vector<PutValue> ModelWalk::PutRound(size_t round, size_t rounds) const {
  std::vector<PutValue> done;
  for (size_t i = 0; i < objects_.size(); ++i) {
    const ReachedObject& object = objects_[i];
    size_t number = 0;
    for (const Member& member : object.members()) {
      if (!isPut(member)) continue;
      for (const Variant& value : valuesFor(object, member, objects_)) {
        if (number++ % rounds != round) continue;
        PutValue put{.object = i, .member = &member, .given = value};
        put.property = object.path + " " + object.nameOf(member);
        put.value = textOf(value);
        put.before = textOf(valueOf(object, member));
        put.status = putInto(object, member, value);
        put.after = textOf(valueOf(object, member));
        done.push_back(std::move(put));
      }
    }
  }
  return done;
}

HRESULT ModelWalk::PutAgain(const PutValue& put) const {
  return putInto(objects_.at(put.object), *put.member, put.given);
}

// ---- Calls with nothing

void ModelWalk::callWithNothing(const std::set<std::string>& leftOut, const Called& called) const {
  for (const ReachedObject& object : objects_) {
    void* face = nullptr;
    if (object.type->kind != TypeDual || failed(object.object->QueryInterface(object.type->iid, &face)))
      continue;
    const ComPtr<IUnknown> held = ComPtr<IUnknown>::adopt(static_cast<IUnknown*>(face));
    for (const Member& member : object.members()) {
      const std::string name = object.nameOf(member);
      if (leftOut.contains(name)) continue;
      std::vector<VARIANT> nothing(member.args);
      called(name, object.type->call(face, member.slot, nothing.data()));
    }
  }
}

}  // namespace vr
