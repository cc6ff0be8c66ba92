/*
 * Calls a Shape through IDispatch as a script would, and checks how names, arguments, results and
 * errors are carried across. The helper call packs Variants into DISPPARAMS and collects what
 * Invoke answers; the shape writes what reached it into calls, so a test can compare the converted
 * arguments as text. Arguments to Invoke stand last to first, which also sets the numbers reported
 * for a bad one. Properties, objects, references and exceptions have tests of their own.
 */
#include "shape.h"

using namespace vr;

namespace {

struct Invoked {
  HRESULT status;
  Variant result;
  // Stays 99 unless Invoke names an argument, so a test can tell no argument from argument 0.
  uint32_t badArgument = 99;
  EXCEPINFO exception{};
};
// Arguments in reverse, the named ones first, as IDispatch has them.
Invoked call(IDispatch& object, int32_t id, uint16_t flags, std::vector<Variant> args,
             std::vector<int32_t> named = {}) {
  Invoked r;
  // These VARIANTs share their contents with args, which still owns them and lives until the call
  // is over.
  std::vector<VARIANT> plain(args.begin(), args.end());
  DISPPARAMS given{plain.data(), named.data(), uint32_t(plain.size()), uint32_t(named.size())};
  r.status = object.Invoke(id, GUID(), 0, flags, &given, &r.result, &r.exception, &r.badArgument);
  return r;
}
int32_t idOf(IDispatch& object, const char* name) {
  int32_t id;
  // The status can be dropped since an unknown name leaves -1 in id, as the first test expects for
  // Mov.
  static_cast<void>(findMember(&object, name, id));
  return id;
}

constexpr uint16_t kCall = DISPATCH_METHOD, kGet = DISPATCH_PROPERTYGET, kPut = DISPATCH_PROPERTYPUT;

}  // namespace

TEST_CASE("members and arguments are found by name in any letter case") {
  ComPtr<IShape> shape(new Shape);
  const char16_t* names[] = {u"MOVE", u"scale", u"Left"};
  int32_t ids[3];
  CHECK(shape->GetIDsOfNames(GUID(), names, 3, 0, ids) == S_OK);
  // The first name is the member, those after it are its arguments: MOVE is 0x66, scale its
  // argument 2 and Left its argument 0.
  CHECK(std::vector(ids, ids + 3) == std::vector<int32_t>{0x66, 2, 0});
  names[1] = u"colour";
  CHECK(shape->GetIDsOfNames(GUID(), names, 3, 0, ids) == DISP_E_UNKNOWNNAME);
  // One unknown name fails the call, but the others are still looked up and only the unknown one
  // gets -1.
  CHECK(std::vector(ids, ids + 3) == std::vector<int32_t>{0x66, -1, 0});
  CHECK(idOf(*shape, "Mov") == -1);
  const char16_t* value[] = {u"Kind", u"kind"};  // only the property's put names its value
  CHECK(shape->GetIDsOfNames(GUID(), value, 2, 0, ids) == S_OK);
  value[1] = nullptr;
  CHECK(shape->GetIDsOfNames(GUID(), value, 2, 0, ids) == E_INVALIDARG);
}

TEST_CASE("arguments reach the method by position, by name, omitted and converted") {
  auto* object = new Shape;
  ComPtr<IShape> shape(object);
  Variant missing = Variant::missing();
  Variant points = 3.5, variable;
  // A variant that points to another one, as scripts pass their variables; points has to live as
  // long as this is used.
  variable.vt = VT_BYREF | VT_VARIANT;
  variable.pvarVal = &points;
  struct {
    int32_t id;
    std::vector<Variant> args;  // last to first
    // named[i] says which parameter args[i] is meant for. With {0.5, 20, 10} and {2}, 0.5 goes to
    // parameter 2 and the rest fill 1 and 0 in reverse, which gives Move 10 20 0.5.
    std::vector<int32_t> named;
    const char* reached;
  } cases[] = {
      {0x66, {2.5, 20, 10}, {}, "Move 10 20 2.5"},
      {0x66, {20, 10}, {}, "Move 10 20 1"},
      {0x66, {missing, 20, 10}, {}, "Move 10 20 1"},
      {0x66, {"2.5", 20.5, int16_t(10)}, {}, "Move 10 20 2.5"},  // 20.5 rounds to the even number
      {0x66, {10, 20}, {0, 1}, "Move 10 20 1"},
      {0x66, {0.5, 20, 10}, {2}, "Move 10 20 0.5"},
      {0x67, {"a"}, {}, "Label a 10 90"},  // an omitted VARIANT arrives as the error that says so
      {0x67, {45, missing, "a"}, {}, "Label a 10 45"},
      {0x67, {45, 3.5, "a"}, {}, "Label a 5 45"},  // a VARIANT passes as it is
      {0x67, {45, variable, "a"}, {}, "Label a 5 45"},
      {0x67, {"x", 12}, {}, "Label 12 8 90"},
  };
  for (auto& c : cases) {
    auto r = call(*shape, c.id, kCall, c.args, c.named);
    CHECK(r.status == S_OK);
    CHECK(object->calls == c.reached);
  }
  CHECK(call(*shape, 0x66, kCall, {20, 10}).result.lVal == 30);
}

TEST_CASE("what cannot be passed is refused with its cause and place") {
  ComPtr<IShape> shape(new Shape);
  struct {
    int32_t id;
    uint16_t flags;
    std::vector<Variant> args;
    std::vector<int32_t> named;
    HRESULT status;
    // An index into args, so counted from the last argument: in {1, 20, "left"} it is the first
    // parameter that fails, at index 2.
    uint32_t badArgument;
  } cases[] = {
      {0x66, kCall, {"much", 20, 10}, {}, DISP_E_TYPEMISMATCH, 0},
      {0x66, kCall, {1, 20, "left"}, {}, DISP_E_TYPEMISMATCH, 2},
      {0x66, kCall, {20, 1e10}, {}, DISP_E_OVERFLOW, 1},
      {0x66, kCall, {10}, {}, DISP_E_PARAMNOTOPTIONAL, 99},
      {0x66, kCall, {20, Variant::missing()}, {}, DISP_E_PARAMNOTOPTIONAL, 1},
      {0x66, kCall, {4, 3, 2, 1}, {}, DISP_E_BADPARAMCOUNT, 99},
      {0x66, kCall, {1, 20, 10}, {3}, DISP_E_PARAMNOTFOUND, 0},
      {0x66, kCall, {1, 20, 10}, {1}, DISP_E_PARAMNOTFOUND, 0},  // given by position already
      {0x68, kCall, {12}, {}, DISP_E_TYPEMISMATCH, 0},
      {0x66, kGet, {}, {}, DISP_E_MEMBERNOTFOUND, 99},
      {0x99, kCall, {}, {}, DISP_E_MEMBERNOTFOUND, 99},
  };
  for (auto& c : cases) {
    auto r = call(*shape, c.id, c.flags, c.args, c.named);
    CHECK(r.status == c.status);
    CHECK(r.badArgument == c.badArgument);
    CHECK(r.result.vt == VT_EMPTY);
  }
}

TEST_CASE("an object is asked for the interface that the method wants") {
  auto* object = new Shape;
  ComPtr<IShape> shape(object);
  ComPtr<IShapes> others(new Shape);  // another pointer to an object that is a shape too
  ComPtr<IFontDisp> font;
  CHECK(call(*shape, 0x68, kCall, {others.get()}).status == S_OK);
  CHECK(object->calls == "Join Box1");
  CHECK(call(*shape, 0x68, kCall, {Variant(static_cast<IDispatch*>(nullptr))}).status == S_OK);
  CHECK(object->calls == "Join nothing");
  ComPtr<IEnumVARIANT> foreign = enumerate({});
  CHECK(call(*shape, 0x68, kCall, {foreign.get()}).status == DISP_E_TYPEMISMATCH);
}

TEST_CASE("properties are put and got, the name also by its alias; a collection's item follows a property") {
  auto* object = new Shape;
  ComPtr<IShape> shape(object);
  CHECK(call(*shape, -800, kPut, {"Box2"}, {DISPID_PROPERTYPUT}).status == S_OK);
  CHECK(call(*shape, int32_t(0x80010000), kGet, {}).result.text() == "Box2");
  // The text 1 is converted to the number that stands for shapeLine.
  CHECK(call(*shape, 0x65, kPut, {"1"}, {DISPID_PROPERTYPUT}).status == S_OK);
  CHECK(object->kind == shapeLine);
  auto item = call(*shape, 0x64, kCall | kGet, {1});  // shape.Parent(1)
  CHECK(item.status == S_OK);
  CHECK(item.result.pdispVal == shape.get());
  CHECK(call(*shape, 0x64, kGet, {2}).status == DISP_E_EXCEPTION);
}

TEST_CASE("arguments by reference come back, into the client's own types") {
  auto* object = new Shape;
  ComPtr<IShape> shape(object);
  VARIANT_BOOL exact = VARIANT_TRUE;
  int32_t number = 0;
  Variant script, unit("old");
  // As in call, the last argument comes first: args[0] is the unit and args[1] the flag.
  VARIANT args[2], typed[2];
  for (VARIANT* v : {&args[0], &args[1], &typed[0], &typed[1]}) VariantInit(v);
  args[0].vt = VT_BYREF | VT_VARIANT;
  args[0].pvarVal = &unit;
  args[1].vt = VT_BYREF | VT_BOOL;
  args[1].pboolVal = &exact;
  DISPPARAMS given{args, nullptr, 2, 0};
  Variant result;
  CHECK(shape->Invoke(0x69, GUID(), 0, kCall, &given, &result, nullptr, nullptr) == S_OK);
  CHECK(object->calls == "Measure exactly");
  CHECK(exact == VARIANT_FALSE);
  CHECK(unit.text() == "twips");
  CHECK(result.dblVal == 1.5);
  typed[0] = args[0];
  typed[1].vt = VT_BYREF | VT_I4;
  // The flag is now a 32-bit integer: 0 goes in as false, and the true that comes out is written
  // as -1, the value of VARIANT_TRUE.
  typed[1].plVal = &number;
  given.rgvarg = typed;
  CHECK(shape->Invoke(0x69, GUID(), 0, kCall, &given, nullptr, nullptr, nullptr) == S_OK);
  CHECK(object->calls == "Measure");
  CHECK(number == -1);
}

TEST_CASE("a failed member's error information becomes the exception, and only its own") {
  ComPtr<IShape> shape(new Shape);
  // This stays behind on the thread: the case unbuilt sets no information of its own and must not
  // pick it up.
  static_cast<void>(raiseError(E_FAIL, {GUID(), "An older error."}));
  struct {
    const char* name;
    HRESULT status;
    const char *description, *source;
  } cases[] = {
      {"taken", hresult(0x80047AB2), "Invalid Name.", "Shapes"},
      {"thrown", DISP_E_EXCEPTION, "Thrown.", ""},
      {"unbuilt", E_NOTIMPL, "", ""},
  };
  for (auto& c : cases) {
    auto r = call(*shape, -800, kPut, {c.name}, {DISPID_PROPERTYPUT});
    CHECK(r.status == DISP_E_EXCEPTION);
    CHECK(r.exception.scode == c.status);
    // The strings of EXCEPINFO belong to the caller: adopt takes over two of them, the help file
    // is freed by hand.
    CHECK(Bstr::adopt(r.exception.description).text() == c.description);
    CHECK(Bstr::adopt(r.exception.source).text() == c.source);
    SysFreeString(r.exception.helpFile);
    CHECK(putProperty(shape.get(), "Name", c.name) == c.status);
    CHECK(takeErrorInfo().description == c.description);
  }
}
