#include "designer/looks.h"

#include "client/DReportObject.h"
#include "designer/design_window.h"

using namespace vr;
using client::DReportObject;

static bool isText(const client::ReportObject& object) {
  const VRObjectKind kind = object.Kind();
  return kind == vrFieldObject || kind == vrTextObject;
}

// Empty, unless a text is edited.
static DReportObject editedObject(DesignWindow& w) {
  Surface* const surface = w.surface();
  return surface && surface->text ? surface->text->object().as<DReportObject>() : DReportObject();
}

static DReportObject firstWithText(DesignWindow& w) {
  if (const DReportObject edited = editedObject(w)) return edited;
  if (Surface* const surface = w.surface())
    for (const client::ReportObject& object : surface->selection.all())
      if (isText(object)) return object.as<DReportObject>();
  return {};
}

std::optional<FONTDESC> selectedFont(DesignWindow& w) {
  const DReportObject object = firstWithText(w);
  if (!object) return {};
  const ComPtr<IFont> font = object.getFont().as<IFont>();
  return font ? std::optional(describe(*font)) : std::nullopt;
}

std::optional<VRAlignment> selectedAlignment(DesignWindow& w) {
  const DReportObject object = firstWithText(w);
  return object ? std::optional(object.getAlignment()) : std::nullopt;
}

// The font that getFont answers is connected with the object: the report would take a change to it as one
// from outside, which ends the history. So this works on a copy.
template <class Change>
static void changeEdited(const DReportObject& edited, Change change) {
  FONTDESC font = describe(*edited.getFont().as<IFont>());
  change(font);
  edited.setFont(OleCreateFontIndirect(font).as<IFontDisp>());
}

void setFontName(DesignWindow& w, const std::string& name) {
  if (const DReportObject edited = editedObject(w))
    changeEdited(edited, [&](FONTDESC& font) { font.name = name; });
  else
    w.design().changeMultipleObjectFontName(w.surface()->selection.list(), name);
}

void setFontSize(DesignWindow& w, int points) {
  constexpr int64_t kCurrencyUnits = 10000;
  if (const DReportObject edited = editedObject(w))
    changeEdited(edited, [&](FONTDESC& font) { font.size = CURRENCY{points * kCurrencyUnits}; });
  else
    w.design().changeMultipleObjectFontSize(w.surface()->selection.list(), int16_t(points));
}

void setFontStyle(DesignWindow& w, VRChangeFontStyle style, bool on) {
  constexpr int16_t kNormal = 400, kBold = 700;
  const DReportObject edited = editedObject(w);
  if (!edited) return w.design().changeMultipleObjectFontStyle(w.surface()->selection.list(), style, on);
  changeEdited(edited, [&](FONTDESC& font) {
    if (style == vrCFSBold)
      font.weight = on ? kBold : kNormal;
    else
      (style == vrCFSItalic ? font.italic : font.underline) = on;
  });
}

void setFont(DesignWindow& w, const FONTDESC& font) {
  const ComPtr<IFontDisp> object = OleCreateFontIndirect(font).as<IFontDisp>();
  if (const DReportObject edited = editedObject(w))
    edited.setFont(object);
  else
    w.design().changeMultipleObjectFont(w.surface()->selection.list(), object);
}

void setAlignment(DesignWindow& w, VRAlignment alignment) {
  if (const DReportObject edited = editedObject(w))
    edited.setAlignment(alignment);
  else
    w.design().changeMultipleObjectAlignment(w.surface()->selection.list(), alignment);
}
