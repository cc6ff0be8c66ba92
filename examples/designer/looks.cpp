#include "designer/looks.h"

#include <vector>

#include "client/DReportObject.h"
#include "designer/design_window.h"

using namespace vr;
using client::DReportObject;

static bool isText(const client::ReportObject& object) {
  const VRObjectKind kind = object.Kind();
  return kind == vrFieldObject || kind == vrTextObject;
}

// The text that is edited, or else what is selected.
static std::vector<DReportObject> objectsWithText(DesignWindow& w) {
  std::vector<DReportObject> objects;
  Surface* const surface = w.surface();
  if (surface && surface->text) return {surface->text->object().as<DReportObject>()};
  if (surface)
    for (const client::ReportObject& object : surface->selection.all())
      if (isText(object)) objects.push_back(object.as<DReportObject>());
  return objects;
}

std::optional<FONTDESC> selectedFont(DesignWindow& w) {
  const auto objects = objectsWithText(w);
  const ComPtr<IFont> font = objects.empty() ? nullptr : objects[0].getFont().as<IFont>();
  return font ? std::optional(describe(*font)) : std::nullopt;
}

std::optional<VRAlignment> selectedAlignment(DesignWindow& w) {
  const auto objects = objectsWithText(w);
  return objects.empty() ? std::nullopt : std::optional(objects[0].getAlignment());
}

// The font that getFont answers is connected with its object: the report would take a change to it as one
// from outside, which ends the history. So this works on copies.
template <class Change>
static void changeFonts(DesignWindow& w, Change change) {
  for (const DReportObject& object : objectsWithText(w)) {
    FONTDESC font = describe(*object.getFont().as<IFont>());
    change(font);
    object.setFont(OleCreateFontIndirect(font).as<IFontDisp>());
  }
}

// Several objects change as one step of the history.
static bool hasSeveral(DesignWindow& w) {
  const Surface* const surface = w.surface();
  return surface && !surface->text && surface->selection.all().size() > 1;
}

void setFontName(DesignWindow& w, const std::string& name) {
  if (hasSeveral(w)) return w.design().changeMultipleObjectFontName(w.surface()->selection.list(), name);
  changeFonts(w, [&](FONTDESC& font) { font.name = name; });
}

void setFontSize(DesignWindow& w, int points) {
  constexpr int64_t kCurrencyUnits = 10000;
  if (hasSeveral(w))
    return w.design().changeMultipleObjectFontSize(w.surface()->selection.list(), int16_t(points));
  changeFonts(w, [&](FONTDESC& font) { font.size = CURRENCY{points * kCurrencyUnits}; });
}

void setFontStyle(DesignWindow& w, VRChangeFontStyle style, bool on) {
  constexpr int16_t kNormal = 400, kBold = 700;
  if (hasSeveral(w))
    return w.design().changeMultipleObjectFontStyle(w.surface()->selection.list(), style, on);
  changeFonts(w, [&](FONTDESC& font) {
    if (style == vrCFSBold)
      font.weight = on ? kBold : kNormal;
    else
      (style == vrCFSItalic ? font.italic : font.underline) = on;
  });
}

void changeFont(DesignWindow& w, const FONTDESC& before, const FONTDESC& now) {
  if (now == before) return;
  changeFonts(w, [&](FONTDESC& font) {
    const auto take = [&](auto FONTDESC::*part) {
      if (!(now.*part == before.*part)) font.*part = now.*part;
    };
    take(&FONTDESC::name);
    take(&FONTDESC::size);
    take(&FONTDESC::weight);
    take(&FONTDESC::italic);
    take(&FONTDESC::underline);
    take(&FONTDESC::strikethrough);
  });
}

void setAlignment(DesignWindow& w, VRAlignment alignment) {
  if (hasSeveral(w))
    return w.design().changeMultipleObjectAlignment(w.surface()->selection.list(), alignment);
  for (const DReportObject& object : objectsWithText(w)) object.setAlignment(alignment);
}
