// The small objects of the control that only hold values.
#pragma once
#include "platform/com/font.h"
#include "platform/draw/path.h"
#include "plugins/map/vrmap/served.h"

namespace vr::maps {

struct Rectangle {
  double left = 0, top = 0, right = 0, bottom = 0;
  static const Members<Rectangle> members;
};
Variant servedBox(const RectF&);

struct Place {
  double x = 0, y = 0;
  static const Members<Place> members;
};

// What a client's coordinate systems hold. Maps have one of their own, so nothing here counts.
struct Datum {
  int16_t code = 0;
  std::array<double, 8> values{};
  static const Members<Datum> members;
};
struct AffineTransform {
  int16_t units = mapControl::kMetres;
  std::array<double, 6> coefficients{1, 0, 0, 0, 1, 0};
  static const Members<AffineTransform> members;
};
struct CoordSys {
  int16_t kind = mapControl::kPlainPlane, units = mapControl::kMetres;
  Datum datum;
  std::array<double, 9> parameters{};
  Rectangle bounds;
  AffineTransform transform;
  static const Members<CoordSys> members;
};

// A font object that clients change in its place. Copies have an object of their own.
class Font {
 public:
  explicit Font(double points);
  Font(const Font&);
  Font& operator=(Font) noexcept;
  FONTDESC describe() const { return vr::describe(*font_); }

  Variant toClient() const { return font_.as<IFontDisp>().get(); }
  static Font fromClient(const Variant&);

 private:
  explicit Font(ComPtr<IFont> font) : font_(std::move(font)) {}
  ComPtr<IFont> font_;
};

inline constexpr Color kLandColour = rgb(0xE0, 0xE0, 0xE0);

struct Style {
  Style() = default;
  explicit Style(double textPoints) : textFont(textPoints) {}
  Font textFont{12}, symbolFont{18};
  Color regionColour = kLandColour;
  int16_t symbolCharacter = 35, symbolRotation = 0;  // the first of the shapes in symbols.cpp; degrees
  Color symbolColour = rgb(0, 0, 0xFF), symbolBackColour = rgb(0xFF, 0xFF, 0xFF);
  bool hasSymbolHalo = false, hasSymbolBackground = false, hasSymbolShadow = false;
  // No symbol is a picture. These only give back what the client has set.
  bool hasPictureColour = false, isPictureTransparent = false;
  int32_t symbolKind = 0, pictureSize = 14;
  std::string pictureFile;
  static const Members<Style> members;
};

struct Title {
  Style textStyle{27};  // points
  static const Members<Title> members;
};

// A list whose items are objects.
template <class Item>
struct List {
  std::vector<std::shared_ptr<Item>> items;
  std::shared_ptr<Item> at(int32_t number) const {
    if (number < 1 || size_t(number) > items.size()) refuse(DISP_E_BADINDEX);
    return items[size_t(number) - 1];
  }
  static const Members<List> members;
};
// The members of a list, and more of its own.
template <class State>
Members<State> listMembers(Members<State> more = {}) {
  Members<State> all = {method<State>(mapControl::Items::Item,
                                      [](State& list, const Arguments& given) {
                                        return served(list.at(given.get<int32_t>(0)));
                                      }),
                        method<State>(mapControl::Items::Count, [](State& list, const Arguments&) {
                          return Variant(int32_t(list.items.size()));
                        })};
  all.insert(all.end(), more.begin(), more.end());
  return all;
}

template <class Item>
const Members<List<Item>> List<Item>::members = listMembers<List<Item>>();

}  // namespace vr::maps
