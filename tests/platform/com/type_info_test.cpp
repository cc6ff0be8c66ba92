/*
 * Tests what clients learn about objects at run time, and two services that objects offer: change
 * notices and enumeration. The first two tests turn type descriptions into short texts, so a whole
 * interface is compared as a list of strings. One reads the constant tables of the Shapes library,
 * the other a type put together by a builder. The rest use a font with a listener attached and an
 * enumerator over three values.
 */
#include "platform/com/type_info.h"

#include "platform/base/guid.h"
#include "platform/com/font.h"
#include "platform/com/type_builder.h"
#include "shape.h"

using namespace vr;

namespace {

// "get Kind() As ShapeKind", as a browser of objects shows it.
std::string described(const TypeMemberDescription& m) {
  // Indexed by the member kind; the empty text belongs to plain method calls.
  constexpr const char* kKinds[] = {"", "get ", "put ", "putref "};
  // Gives the name of the type referred to, or else the type number without its by-reference bit:
  // VT_BYREF | VT_BSTR becomes "8".
  auto type = [](const ArgumentDescription& a) {
    TypeAttributes meaning;
    if (a.meaning) static_cast<void>(a.meaning->GetTypeAttr(meaning));
    return a.meaning ? meaning.name : std::to_string(a.type & ~VT_BYREF);
  };
  std::string text = kKinds[m.kind] + m.name + "(";
  for (auto& a : m.arguments) {
    // Comparing addresses finds the first argument, which gets no comma before it.
    if (&a != &m.arguments[0]) text += ", ";
    text += a.name + " " + type(a);
    if (a.preset.vt) text += "=" + a.preset.text();
    if (a.flags & ArgOptional) text += "?";
  }
  return text + ")" + (m.result.type == VT_VOID ? "" : " " + type(m.result));
}
std::vector<std::string> membersOf(ITypeInfo& type) {
  std::vector<std::string> all;
  TypeMemberDescription m;
  // The number of members is not asked for; the first index that fails ends the list.
  for (uint32_t i = 0; succeeded(type.GetFuncDesc(i, m)); ++i) all.push_back(described(m));
  return all;
}

}  // namespace

TEST_CASE("a client lists what an object can do") {
  ComPtr<IShape> shape(new Shape);
  ComPtr<ITypeInfo> type;
  CHECK(shape->GetTypeInfo(0, 0, type.out()) == S_OK);
  // In "scale 5=1" the 5 is VT_R8 and the 1 its preset; the question mark after style 12 marks an
  // optional argument. Results stand behind the bracket, not among the arguments.
  CHECK(membersOf(*type) ==
        std::vector<std::string>{"get Name() 8", "put Name(Name 8)", "get Kind() ShapeKind",
                                 "put Kind(kind ShapeKind)", "Move(left 3, top 3, scale 5=1) 3",
                                 "Label(text 8, style 12?, angle 3=90)", "Join(other IShape)",
                                 "Measure(exact 11, unit 8) 5", "get Parent() IShapes"});

  ComPtr<ITypeLib> library;
  // Starts at a wrong value, so the 0 checked below must have been written by the call.
  uint32_t index = 9;
  CHECK(type->GetContainingTypeLib(library, &index) == S_OK);
  CHECK(index == 0);
  std::vector<std::string> names;
  TypeAttributes attributes;
  for (uint32_t i = 0; i < library->GetTypeInfoCount(); ++i) {
    CHECK(library->GetTypeInfo(i, type) == S_OK);
    CHECK(type->GetTypeAttr(attributes) == S_OK);
    names.push_back(attributes.name);
  }
  CHECK(names == std::vector<std::string>{"IShape", "IShapes", "IShapeEvents", "ShapeKind", "Shape"});

  CHECK(library->GetTypeInfoOfGuid(ShapeClass.iid, type) == S_OK);
  ComPtr<ITypeInfo> events;
  // Index 0 would be IShape; the event interface follows it, and 2 is past the end.
  CHECK(type->GetRefTypeOfImplType(1, events) == S_OK);
  CHECK(membersOf(*events) == std::vector<std::string>{"Moved(left 3, top 3)"});
  CHECK(type->GetRefTypeOfImplType(2, events) == TYPE_E_ELEMENTNOTFOUND);
  CHECK(library->GetTypeInfoOfGuid(IFont::iid, type) == TYPE_E_ELEMENTNOTFOUND);

  std::string name;
  int32_t value = 0;
  CHECK(library->GetTypeInfo(3, type) == S_OK);
  CHECK(type->GetVarDesc(1, name, value) == S_OK);
  CHECK(name == "shapeBox");
  CHECK(value == 2);
}

TEST_CASE("a type gets members while the program runs") {
  ComPtr<ITypeInfo> shapes, shape, events;
  CHECK(typeInfo(IShapes::type, shapes.out()) == S_OK);
  CHECK(typeInfo(IShape::type, shape.out()) == S_OK);
  CHECK(typeInfo(IShapeEvents::type, events.out()) == S_OK);
  TypeBuilder builder("IDrawing", {"5D1F8A10-7C41-4E0B-9C55-3A1E5A9B0009"});
  // Copies Item, Count and _NewEnum from IShapes. The new member goes behind them, and Count,
  // whose id is 0xa1, is taken out again.
  builder.addAll(*shapes);
  builder.add({.name = "Größe",
               .id = 1000,
               .kind = MemberGet,
               .result = {"", VT_BYREF | VT_DISPATCH, ArgOut | ArgResult, shape}});
  CHECK(builder.remove(0xa1));
  // The second removal finds nothing and says so.
  CHECK(!builder.remove(0xa1));
  ComPtr<ITypeInfo> drawing = describeType(builder.buildClass("Drawing", newGuid(), events.get())), type;
  CHECK(drawing->GetRefTypeOfImplType(0, type) == S_OK);
  drawing = shape = shapes = nullptr;  // the type keeps what it refers to
  CHECK(membersOf(*type) ==
        std::vector<std::string>{"get Item(index 12) IShape", "get _NewEnum() 13", "get Größe() IShape"});
  // The name was given as narrow text and is asked for in UTF-16, with R and E in the other case,
  // so the lookup has to bridge both differences.
  const char16_t* names[] = {u"GRößE"};
  int32_t id = 0;
  CHECK(type->GetIDsOfNames(names, 1, &id) == S_OK);
  CHECK(id == 1000);
}

TEST_CASE("a font object tells its listeners of changes, by either interface") {
  // Parts supplies the reference counting, so a listener lives on the heap and is owned by `sink`;
  // the plain pointer is kept only to read the list.
  struct Listener : Parts<CCmdTarget, IPropertyNotifySink> {
    std::vector<int32_t> changed;
    HRESULT OnChanged(int32_t id) override {
      changed.push_back(id);
      return S_OK;
    }
    HRESULT OnRequestEdit(int32_t) override { return S_OK; }
  };
  // The size is a currency value, counted in ten-thousandths: 120000 is 12 points, and the 10.5
  // set below reads back as 105000.
  ComPtr<IFont> font = OleCreateFontIndirect({.name = "Arial", .size = {120000}, .italic = true});
  ComPtr<IFontDisp> byName = font.as<IFontDisp>();
  auto* listener = new Listener;
  ComPtr<IPropertyNotifySink> sink(listener);
  uint32_t cookie = 0;
  // Connected through one interface and disconnected through the other below: the cookie belongs
  // to the object, not to the pointer used.
  CHECK(advise(byName.get(), IPropertyNotifySink::iid, sink.get(), &cookie) == S_OK);
  CHECK(putProperty(byName.get(), "Size", 10.5) == S_OK);
  CHECK(putProperty(byName.get(), "bold", true) == S_OK);
  CHECK(font->put_Italic(1) == S_OK);  // it is already
  // Two notices for three calls, because setting italic to what it was changes nothing.
  CHECK(listener->changed == std::vector{DISPID_FONT_SIZE, DISPID_FONT_BOLD});
  CHECK(describe(*font) == FONTDESC{.name = "Arial", .size = {105000}, .weight = 700, .italic = true});

  ComPtr<IFont> copy;
  CHECK(font->Clone(copy.out()) == S_OK);
  CHECK(font->IsEqual(copy.get()) == S_OK);
  CHECK(copy->put_Weight(400) == S_OK);
  // The copy went from weight 700 to 400 while the original kept its own, which shows that they
  // share no state.
  CHECK(font->IsEqual(copy.get()) == S_FALSE);
  CHECK(unadvise(font.get(), IPropertyNotifySink::iid, cookie) == S_OK);
  CHECK(putProperty(byName.get(), "Size", 0) == E_INVALIDARG);
}

TEST_CASE("enumerators hand out copies, one after the other") {
  ComPtr<IEnumVARIANT> all = enumerate({1, "two", 3.5}), clone;
  VARIANT got[3];
  uint32_t count = 0;
  // Without a count the caller could not tell how many values came, so this is allowed only for a
  // single one, as with the clone below.
  CHECK(all->Next(2, got, nullptr) == E_INVALIDARG);
  CHECK(all->Skip(1) == S_OK);
  // The clone takes over the position and then moves by itself: it still yields "two" after `all`
  // has run to its end.
  CHECK(all->Clone(clone.out()) == S_OK);
  CHECK(all->Next(3, got, &count) == S_FALSE);
  CHECK(count == 2);
  // The values are copies that the caller must clear. The loop stops at `count` because the third
  // element was never filled.
  for (uint32_t i = 0; i < count; ++i) CHECK(VariantClear(&got[i]) == S_OK);
  Variant two;
  CHECK(clone->Next(1, two.out(), nullptr) == S_OK);
  CHECK(two.text() == "two");
  CHECK(all->Skip(1) == S_FALSE);
}
