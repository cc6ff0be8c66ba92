/*
 * Sets up the tables that tell a served object which fields and methods of its state answer to
 * which number. A client's call reaches the state through the row with the matching id: property
 * rows read and write a field, part rows hand out an inner object that shares the state, and Set
 * methods take several values in one call. Array elements get rows of their own, added after the
 * fixed ones. Fonts are COM objects rather than plain values, so they are cloned wherever a state
 * is copied or assigned.
 */
#include "plugins/map/vrmap/objects.h"

#include <cmath>

namespace vr::maps {

// Members for the values of an array, which clients only read. Their numbers follow `first`.
template <class State, class List>
static void addValues(Members<State>& members, auto first, List State::*list) {
  // The length comes from the array's type, so a longer array gets more rows and needs as many
  // free ids after `first`. The rows have no `put`, so writing to one is refused with
  // DISP_E_MEMBERNOTFOUND.
  for (size_t i = 0; i < std::tuple_size_v<List>; ++i)
    members.push_back(
        {int32_t(first) + int32_t(i), [=](const std::shared_ptr<State>& state, const Arguments&) {
           return Variant(((*state).*list)[i]);
         }});
}

// Fills the array from consecutive arguments beginning at number `first`. An omitted argument
// leaves its element as it was.
template <class List>
static void setValues(List& values, const Arguments& given, size_t first) {
  for (size_t i = 0; i < values.size(); ++i) values[i] = given.get<double>(first + i, values[i]);
}

const Members<Rectangle> Rectangle::members = {
    property(mapControl::Rectangle::Left, &Rectangle::left),
    property(mapControl::Rectangle::Top, &Rectangle::top),
    property(mapControl::Rectangle::Right, &Rectangle::right),
    property(mapControl::Rectangle::Bottom, &Rectangle::bottom),
    method<Rectangle>(mapControl::Rectangle::Height,
                      [](Rectangle& r, const Arguments&) { return Variant(r.bottom - r.top); }),
    method<Rectangle>(mapControl::Rectangle::Width,
                      [](Rectangle& r, const Arguments&) { return Variant(r.right - r.left); }),
    method<Rectangle>(mapControl::Rectangle::Set, [](Rectangle& r, const Arguments& given) {
      // None of the four may be omitted. They are all converted before the assignment, so a
      // refused one leaves the rectangle unchanged.
      r = {given.get<double>(0), given.get<double>(1), given.get<double>(2), given.get<double>(3)};
    })};

// The client gets a rectangle with a state of its own, so changing it doesn't touch the box it was
// made from.
Variant servedBox(const RectF& box) {
  return served(std::make_shared<Rectangle>(Rectangle{box.left, box.top, box.right, box.bottom}));
}

const Members<Place> Place::members = {
    property(mapControl::MapPoint::X, &Place::x), property(mapControl::MapPoint::Y, &Place::y),
    method<Place>(mapControl::MapPoint::Set, [](Place& place, const Arguments& given) {
      place = {given.get<double>(0), given.get<double>(1)};
    })};

// A function builds the table because the rows of the array are appended to a list that already
// exists.
const Members<Datum> Datum::members = [] {
  Members<Datum> all = {property(mapControl::Datum::Code, &Datum::code),
                        method<Datum>(mapControl::Datum::Set, [](Datum& datum, const Arguments& given) {
                          datum.code = given.get<int16_t>(0);
                          // Argument 0 was the code, so the eight values are arguments 1 to 8.
                          setValues(datum.values, given, 1);
                        })};
  addValues(all, mapControl::Datum::FirstValue, &Datum::values);
  return all;
}();

const Members<AffineTransform> AffineTransform::members = [] {
  Members<AffineTransform> all = {
      property(mapControl::AffineTransform::Units, &AffineTransform::units),
      method<AffineTransform>(mapControl::AffineTransform::Set,
                              [](AffineTransform& transform, const Arguments& given) {
                                transform.units = given.get<int16_t>(0);
                                // The six coefficients are arguments 1 to 6. Those omitted keep
                                // their present values, which in a new object are the identity.
                                setValues(transform.coefficients, given, 1);
                              })};
  addValues(all, mapControl::AffineTransform::FirstCoefficient, &AffineTransform::coefficients);
  return all;
}();

const Members<CoordSys> CoordSys::members = [] {
  Members<CoordSys> all = {property(mapControl::CoordSys::Kind, &CoordSys::kind),
                           part(mapControl::CoordSys::Datum, &CoordSys::datum),
                           property(mapControl::CoordSys::Units, &CoordSys::units),
                           part(mapControl::CoordSys::Bounds, &CoordSys::bounds),
                           part(mapControl::CoordSys::Transform, &CoordSys::transform),
                           method<CoordSys>(mapControl::CoordSys::Set,
                                            [](CoordSys& system, const Arguments& given) {
                                              // Unlike the Set methods above, this one requires no
                                              // argument: what is omitted stays as it is.
                                              system.kind = given.get<int16_t>(0, system.kind);
                                              // The values are copied out of the client's object,
                                              // so later changes to that object don't reach this
                                              // system. An object of another type is refused.
                                              if (!given.isOmitted(1)) system.datum = *given.object<Datum>(1);
                                              system.units = given.get<int16_t>(2, system.units);
                                              // Nine parameters take arguments 3 to 11, which is
                                              // why the bounds follow at 12 and the transform at
                                              // 13. Another length of the array would move both.
                                              setValues(system.parameters, given, 3);
                                              if (!given.isOmitted(12))
                                                system.bounds = *given.object<Rectangle>(12);
                                              if (!given.isOmitted(13))
                                                system.transform = *given.object<AffineTransform>(13);
                                            }),
                           noDialog<CoordSys>(mapControl::CoordSys::Dialog)};
  addValues(all, mapControl::CoordSys::FirstParameter, &CoordSys::parameters);
  return all;
}();

// COM gives font sizes as currency, in ten-thousandths: 12 points become 120000.
Font::Font(double points)
    : font_(OleCreateFontIndirect({.name = "Arial", .size = {std::llround(points * 10000)}})) {}

static ComPtr<IFont> cloned(IFont& font) {
  ComPtr<IFont> copy;
  // Whatever status the failed clone gives, the client sees E_OUTOFMEMORY.
  if (failed(font.Clone(copy.out()))) refuse(E_OUTOFMEMORY);
  return copy;
}

// Sharing the pointer would let a client that changes the font of one style change its copies too.
Font::Font(const Font& other) : font_(cloned(*other.font_)) {}

// The clone is made when the argument is passed, so a failure there leaves this font untouched.
// The swap cannot fail, and the old font is released with `other`.
Font& Font::operator=(Font other) noexcept {
  std::swap(font_, other.font_);
  return *this;
}

Font Font::fromClient(const Variant& value) {
  // Only a VT_DISPATCH value offers its pointer; one of another type is treated like null and
  // refused below.
  const ComPtr<IFont> font = ComPtr(value.vt == VT_DISPATCH ? value.pdispVal : nullptr).as<IFont>();
  if (!font) refuse(DISP_E_TYPEMISMATCH);
  // Cloning keeps the style independent of the font object that the client still holds.
  return Font(cloned(*font));
}

// Reading a font hands out the style's own object, so a client can change it in place, while
// assigning one stores a clone. Colours go out as 32-bit integers.
const Members<Style> Style::members = {
    property(mapControl::Style::SymbolCharacter, &Style::symbolCharacter),
    property(mapControl::Style::RegionColour, &Style::regionColour),
    property(mapControl::Style::TextFont, &Style::textFont),
    property(mapControl::Style::SymbolFont, &Style::symbolFont),
    property(mapControl::Style::SymbolColour, &Style::symbolColour),
    property(mapControl::Style::SymbolBackColour, &Style::symbolBackColour),
    property(mapControl::Style::HasSymbolHalo, &Style::hasSymbolHalo),
    property(mapControl::Style::HasSymbolBackground, &Style::hasSymbolBackground),
    property(mapControl::Style::HasSymbolShadow, &Style::hasSymbolShadow),
    property(mapControl::Style::HasPictureColour, &Style::hasPictureColour),
    property(mapControl::Style::IsPictureTransparent, &Style::isPictureTransparent),
    property(mapControl::Style::SymbolKind, &Style::symbolKind),
    property(mapControl::Style::PictureFile, &Style::pictureFile),
    property(mapControl::Style::PictureSize, &Style::pictureSize),
    property(mapControl::Style::SymbolRotation, &Style::symbolRotation),
};

const Members<Title> Title::members = {part(mapControl::Title::TextStyle, &Title::textStyle)};

}  // namespace vr::maps
