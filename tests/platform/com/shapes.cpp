/*
 * Describes the Shapes library in constant tables and turns table-driven calls into C++ ones.
 * Members point into a shared list of arguments, and members, arguments and types point into one
 * block of names, so a position in one table is a number in another. The two call functions take a
 * member's row and an array of VARIANTs and call the matching virtual method. The type objects at
 * the end join these tables to the interface ids, and the library object lists the types. Rows and
 * numbers have to change together.
 */
#include "shapes.h"

#include "platform/com/type_table.h"

using namespace vr;

namespace {

// The names are divided by zero bytes, and the leading one makes offset 0 the empty name that
// unnamed results use. A name that began with an octal digit would be swallowed by the `\0` before
// it.
constexpr char kTexts[] =
    "\0Shapes\0IShape\0IShapes\0IShapeEvents\0ShapeKind\0Shape\0shapeLine\0shapeBox"
    "\0Name\0Kind\0Move\0Label\0Join\0Measure\0Parent\0Item\0Count\0_NewEnum\0Moved"
    "\0left\0top\0scale\0text\0style\0angle\0other\0exact\0unit\0index\0kind";
// Runs only in the compiler, so the tables hold plain offsets and nothing is searched for at run
// time.
consteval uint32_t at(std::string_view name) {
  return textAt(kTexts, name);
}
// Counting from 1 leaves 0 to mean that an argument refers to no type. The order must follow
// kTypes.
enum : uint16_t { RefShape = 1, RefShapes, RefEvents, RefKind, RefClass };  // 1 + the place in kTypes

// A member names its first row and how many follow, so its arguments must lie side by side, the
// result last. Rows are shared: Move takes 4 to 7, the event Moved takes 4 and 5, and get_Count
// borrows row 7 for its result. A row put in the middle shifts the numbers in the member tables.
constexpr Arg kArgs[] = {
    /*  0 */ {0, VT_BYREF | VT_BSTR, 0, ArgOut | ArgResult},
    /*  1 */ {at("Name"), VT_BSTR, 0, ArgIn},
    /*  2 */ {0, VT_BYREF | VT_I4, RefKind, ArgOut | ArgResult},
    /*  3 */ {at("kind"), VT_I4, RefKind, ArgIn},
    /*  4 */ {at("left"), VT_I4, 0, ArgIn},
    /*  5 */ {at("top"), VT_I4, 0, ArgIn},
    /*  6 */ {at("scale"), VT_R8, 0, ArgIn | ArgPreset, 1},
    /*  7 */ {0, VT_BYREF | VT_I4, 0, ArgOut | ArgResult},
    /*  8 */ {at("text"), VT_BSTR, 0, ArgIn},
    /*  9 */ {at("style"), VT_VARIANT, 0, ArgIn | ArgOptional},
    /* 10 */ {at("angle"), VT_I4, 0, ArgIn | ArgPreset, 90},
    /* 11 */ {at("other"), VT_DISPATCH, RefShape, ArgIn},
    /* 12 */ {at("exact"), VT_BYREF | VT_BOOL, 0, ArgIn | ArgOut},
    /* 13 */ {at("unit"), VT_BYREF | VT_BSTR, 0, ArgOut},
    /* 14 */ {0, VT_BYREF | VT_R8, 0, ArgOut | ArgResult},
    /* 15 */ {0, VT_BYREF | VT_DISPATCH, RefShapes, ArgOut | ArgResult},
    /* 16 */ {at("index"), VT_VARIANT, 0, ArgIn},
    /* 17 */ {0, VT_BYREF | VT_DISPATCH, RefShape, ArgOut | ArgResult},
    /* 18 */ {0, VT_BYREF | VT_UNKNOWN, 0, ArgOut | ArgResult},
};

// name, id, slot, first argument, arguments, kind, flags
constexpr Member kShape[] = {
    {at("Name"), -800, 0, 0, 1, MemberGet},    {at("Name"), -800, 1, 1, 1, MemberPut},
    {at("Kind"), 0x65, 2, 2, 1, MemberGet},    {at("Kind"), 0x65, 3, 3, 1, MemberPut},
    {at("Move"), 0x66, 4, 4, 4, MemberCall},   {at("Label"), 0x67, 5, 8, 3, MemberCall},
    {at("Join"), 0x68, 6, 11, 1, MemberCall},  {at("Measure"), 0x69, 7, 12, 3, MemberCall},
    {at("Parent"), 0x64, 8, 15, 1, MemberGet},
};
constexpr auto kShapeIndex = indexOf(kShape, kTexts);
// `member` is the row in kShape, and `a` holds the arguments in the order of their rows in kArgs.
HRESULT callShape(void* self, uint16_t member, VARIANT* a) {
  // A cast from void* adjusts nothing, so `self` must have been made from an IShape pointer, not
  // from a pointer to the whole object.
  IShape& o = *static_cast<IShape*>(self);
  switch (member) {
    case 0: return o.get_Name(a[0].pbstrVal);
    case 1: return o.put_Name(a[0].bstrVal);
    // VARIANT has no field for a pointer to this enum, hence the untyped one. It fits because
    // ShapeKind is declared with int32_t beneath, the size of the VT_I4 in the table.
    case 2: return o.get_Kind(static_cast<ShapeKind*>(a[0].byref));
    case 3: return o.put_Kind(ShapeKind(a[0].lVal));
    case 4: return o.Move(a[0].lVal, a[1].lVal, a[2].dblVal, a[3].plVal);
    // The style goes on as a whole VARIANT, so the method itself sees which type the caller sent.
    case 5: return o.Label(a[0].bstrVal, a[1], a[2].lVal);
    // Unchecked downcast: the pointer must already be that of an IShape, as row 11 of kArgs
    // declares. Null stays null and reaches Join as such.
    case 6: return o.Join(static_cast<IShape*>(a[0].pdispVal));
    case 7: return o.Measure(a[0].pboolVal, a[1].pbstrVal, a[2].pdblVal);
    case 8: return o.get_Parent(static_cast<IShapes**>(a[0].byref));
  }
  // Reached when the number is beyond the last row.
  return E_UNEXPECTED;
}

constexpr Member kShapes[] = {
    {at("Item"), 0, 0, 16, 2, MemberGet},
    {at("Count"), 0xa1, 1, 7, 1, MemberGet},
    {at("_NewEnum"), -4, 2, 18, 1, MemberGet, MemberRestricted},
};
constexpr auto kShapesIndex = indexOf(kShapes, kTexts);
// Works as callShape does, with rows of kShapes and a `self` made from an IShapes pointer.
HRESULT callShapes(void* self, uint16_t member, VARIANT* a) {
  IShapes& o = *static_cast<IShapes*>(self);
  switch (member) {
    case 0: return o.get_Item(a[0], static_cast<IShape**>(a[1].byref));
    case 1: return o.get_Count(a[0].plVal);
    case 2: return o.get_NewEnum(a[0].ppunkVal);
  }
  return E_UNEXPECTED;
}

// Uses the first two rows of Move's arguments. The id 1 is the one Shape::Move sends to its sinks.
constexpr Member kEvents[] = {{at("Moved"), 1, 0, 4, 2, MemberCall}};
// Repeats the values of the C++ enum ShapeKind; a change there has to be made here too.
constexpr EnumMember kKinds[] = {{at("shapeLine"), 1}, {at("shapeBox"), 2}};
// The null marks the end, as no count goes with this list or the next.
const Type* const kInterfaces[] = {&IShape::type, nullptr};
const Type* const kSources[] = {&IShapeEvents::type, nullptr};
// The order is visible to clients: it gives the Ref numbers above and the index by which the
// library hands out its types, so index 3 is ShapeKind.
const Type* const kTypes[] = {&IShape::type, &IShapes::type, &IShapeEvents::type, &ShapeKindType,
                              &ShapeClass};

}  // namespace

const Type IShape::type{.iid = IShape::iid,
                        .name = at("IShape"),
                        .kind = TypeDual,
                        .count = std::size(kShape),
                        .members = kShape,
                        .call = callShape,
                        .library = &ShapeLibrary,
                        .index = kShapeIndex.slots};
const Type IShapes::type{.iid = IShapes::iid,
                         .name = at("IShapes"),
                         .kind = TypeDual,
                         .count = std::size(kShapes),
                         .members = kShapes,
                         .call = callShapes,
                         .library = &ShapeLibrary,
                         .index = kShapesIndex.slots};
// Has no call function, because the sinks are called by member id through IDispatch and the
// interface adds no virtual methods.
const Type IShapeEvents::type{.iid = IShapeEvents::iid,
                              .name = at("IShapeEvents"),
                              .kind = TypeDispatch,
                              .count = std::size(kEvents),
                              .members = kEvents,
                              .library = &ShapeLibrary};
const Type ShapeKindType{.name = at("ShapeKind"),
                         .kind = TypeEnum,
                         .count = std::size(kKinds),
                         .values = kKinds,
                         .library = &ShapeLibrary};
// The interfaces come first and the event interfaces after them when a client counts: 0 is IShape,
// 1 is IShapeEvents.
const Type ShapeClass{.iid = {"5D1F8A10-7C41-4E0B-9C55-3A1E5A9B0004"},
                      .name = at("Shape"),
                      .kind = TypeCoClass,
                      .parts = kInterfaces,
                      .library = &ShapeLibrary,
                      .events = kSources};
// The library points to its types and they point back. Only addresses are stored, so the circle
// needs no order of construction.
const TypeLibrary ShapeLibrary{.id = {"5D1F8A10-7C41-4E0B-9C55-3A1E5A9B0000"},
                               .name = at("Shapes"),
                               .major = 1,
                               .minor = 5,
                               .count = std::size(kTypes),
                               .texts = kTexts,
                               .args = kArgs,
                               .types = kTypes};
