/*
 * Builds type tables at run time from a list of member descriptions. Each build fills a fresh set
 * of tables with names, arguments, members and their index, and then links them by raw pointers.
 * The result points at one type inside that set but shares ownership of the whole, so the builder
 * may be changed or destroyed while the type is in use.
 */
#include "platform/com/type_builder.h"

#include <stdexcept>

#include "platform/com/type_table.h"

namespace vr {

// Its types and library point into its own fields and vectors, so it must not be copied or moved
// once they are linked.
struct TypeBuilder::Tables {
  std::string texts = std::string(1, '\0');
  std::vector<Arg> args;
  std::vector<Member> members;
  std::vector<uint16_t> index;
  std::vector<const Type*> types, parts, events;
  std::vector<ComPtr<ITypeInfo>> meant;  // keeps the types of other libraries
  Type interface {
  }, coclass{};
  TypeLibrary library{};

  // Gives an offset, not a pointer, because `texts` may move as it grows. After the initial 0, a
  // first text "Area" gets offset 1 and the next one 6.
  uint32_t text(std::string_view t) {
    uint32_t offset = uint32_t(texts.size());
    texts.append(t).push_back('\0');
    return offset;
  }
  // Answers 1 + the position in `types`, or 0 for no type. The builder's own two types come first,
  // so the first foreign one gets 3; a repeated one keeps its number.
  uint16_t reference(ITypeInfo* type) {
    if (!type) return 0;
    auto found = std::find(types.begin(), types.end(), &type->table());
    if (found == types.end()) {
      meant.emplace_back(type);
      found = types.insert(found, &type->table());
    }
    return uint16_t(found - types.begin() + 1);
  }
  void add(const ArgumentDescription& d) {
    int32_t preset = 0;
    if (d.flags & ArgPreset)
      preset = d.preset.vt == VT_BSTR ? int32_t(text(d.preset.text()))
               : d.preset.vt == VT_I4 ? d.preset.lVal
                                      : 0;
    args.push_back({text(d.name), d.type, reference(d.meaning.get()), d.flags, preset});
  }
};

void TypeBuilder::add(TypeMemberDescription member) {
  members_.push_back(std::move(member));
}

void TypeBuilder::addAll(ITypeInfo& type) {
  TypeMemberDescription member;
  // Ends at the first index that the type refuses.
  for (uint32_t i = 0; succeeded(type.GetFuncDesc(i, member)); ++i) members_.push_back(std::move(member));
}

bool TypeBuilder::remove(int32_t id) {
  return std::erase_if(members_, [=](auto& m) { return m.id == id; }) > 0;
}

std::shared_ptr<TypeBuilder::Tables> TypeBuilder::tables(std::string_view className) const {
  auto t = std::make_shared<Tables>();
  // The types of other libraries follow these two: arguments refer to them, but library.count leaves them
  // out.
  t->types = {&t->interface, &t->coclass};
  for (auto& m : members_) {
    bool answers = m.result.type != VT_VOID;
    // Slots and first arguments are stored in 16 bits, and the index stores a member's position
    // plus 1.
    if (t->args.size() > UINT16_MAX || t->members.size() >= UINT16_MAX)
      throw std::length_error("too many members");
    t->members.push_back({t->text(m.name), m.id, uint16_t(t->members.size()), uint16_t(t->args.size()),
                          uint8_t(m.arguments.size() + answers), m.kind, m.flags});
    for (auto& a : m.arguments) t->add(a);
    if (answers) t->add(m.result);
  }
  t->library.name = t->text(name_);
  t->library.count = className.empty() ? 1 : 2;
  t->coclass.name = t->text(className);
  // One table by id, one by name: 4 members need 16 slots in each, 32 in all. resize fills them
  // with 0, which marks a free slot.
  t->index.resize(2 * memberSlots(t->members.size()));
  fillMemberIndex(t->members.data(), t->members.size(), t->texts.data(), t->index.data());
  // Pointers are taken only now that the vectors have their final size; adding a text, argument or
  // type later could leave them dangling.
  t->interface = {.iid = iid_,
                  .name = t->library.name,
                  .kind = kind_,
                  .count = uint16_t(t->members.size()),
                  .members = t->members.data(),
                  .call = call_,
                  .library = &t->library,
                  .index = t->index.data()};
  t->library.texts = t->texts.data();
  t->library.args = t->args.data();
  t->library.types = t->types.data();
  return t;
}

std::shared_ptr<const Type> TypeBuilder::build() const {
  auto t = tables({});
  return {t, &t->interface};
}

std::shared_ptr<const Type> TypeBuilder::buildClass(std::string_view name, const GUID& clsid,
                                                    ITypeInfo* events) const {
  auto t = tables(name);
  t->parts = {&t->interface, nullptr};
  if (events) {
    // Keeps the events' table alive, as `events` holds only its address.
    t->meant.emplace_back(events);
    t->events = {&events->table(), nullptr};
  }
  t->coclass.iid = clsid;
  t->coclass.kind = TypeCoClass;
  t->coclass.library = &t->library;
  t->coclass.parts = t->parts.data();
  t->coclass.events = events ? t->events.data() : nullptr;
  return {t, &t->coclass};
}

}  // namespace vr
