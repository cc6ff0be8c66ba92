#include "report/bands/layout_edits.h"

#include "framework/options/options_store.h"
#include "report/bands/areas.h"
#include "report/bands/rulers.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/formats/border.h"
#include "report/formats/font_colour.h"
#include "report/needs/charts.h"
#include "report/needs/grids.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/picture_object.h"
#include "report/objects/subreport_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr int32_t kLeastWidth = 2;  // twips

bool inFormatEvent(const RDReportObject& object) {
  return object.GetSection() && object.GetSection()->IsInFormatEvent();
}

// Within a label or a column: narrower, or else further left. None: it does not fit.
std::optional<Rect> keptWithin(int32_t width, const RDReportObject& object, Rect rect) {
  if (rect.right <= width) return rect;
  if (object.SpansSections()) return {};
  if (object.CanResize() && object.CanResizeHorizontally())
    return Rect{std::min(rect.left, width - kLeastWidth), rect.top, width, rect.bottom};
  if (rect.width() > width) return {};
  return rect.moved({width - rect.right, 0});
}

// The corner counts from the top of the section where the object begins now. It ends where the corner lies,
// but in no later section than before, unless it begins there. A corner on the border of two sections lies in
// the upper one, but in the lower one if the object `spanned` sections before.
void followWithEnd(const RDReportDefinition& report, RDDrawingObject& object, Point corner, bool spanned) {
  const bool hiddenOnesShow = GetNewReportOptions().ShowHiddenSectionInEditWin;
  const std::vector<RDSection*>& sections = report.GetSections();
  RDSection* end = object.GetSection();
  const int32_t last = report.GetSectionIndex(object.GetEndSection());
  for (int32_t i = report.GetSectionIndex(end); i >= 0 && i < last; end = sections[++i]) {
    const int32_t height = hiddenOnesShow || end->IsVisible() ? end->GetHeight() : 0;
    if (corner.y < height || (corner.y == height && !spanned)) break;
    corner.y -= height;
  }
  object.SetEndSection(end);
  object.endPoint = corner;
}

ErrorCode setFontColour(RDReportObject& object, const RDFontColour& look) {
  if (object.IsFieldObject()) return static_cast<RDFieldObject&>(object).SetFontColour(look);
  if (object.IsSubreportObject()) {
    static_cast<RDSubreportObject&>(object).SetFontColour(look);
  } else if (object.IsTextObject()) {
    static_cast<RDTextObject&>(object).SetTextFont(look.GetFont());
    static_cast<RDTextObject&>(object).SetTextColour(look->colour);
  } else {
    return QMSetError(error::notSupported);
  }
  return 0;
}

// No object is lost for a condition of its format: whoever designs is told, and can mend that.
bool usesField(const RDReportObject& object, const RDFieldDefinition* field) {
  FieldCollector used;
  object.GetUsedFields(used, {.throughSummaries = true, .formatFormulas = false});
  return used.Contains(field);
}

bool canStayWithout(RDReportObject& object, const RDFieldDefinition* field) {
  auto* crossTab = dynamic_cast<CrossTabContents*>(&object);
  auto* chart = dynamic_cast<AnalysisContents*>(&object);
  return ((crossTab && crossTab->RemoveField(field)) || (chart && chart->RemoveField(field))) &&
         !usesField(object, field);
}

// The field may end with the first object that goes, and other objects with it: it is only compared, and the
// list is asked anew each time.
template <class Count, class Get>
void removeUsers(RDReportDefinition& report, const RDFieldDefinition* field, Count count, Get objectAt) {
  for (int32_t i = count(); i--;) {
    if (i >= count()) continue;
    RDReportObject& object = *objectAt(i);
    // Texts and subreports hold more than the field, and lose by themselves what they have of it.
    if (object.IsTextObject() || object.IsSubreportObject() || !usesField(object, field)) continue;
    if (!canStayWithout(object, field)) static_cast<void>(RemoveObject(report, object));
  }
}

// Whether an object still stands where it stood: a host that hears of a change may delete it, its section, or
// the grid that it belongs to.
class ObjectPresence {
 public:
  ObjectPresence(const RDReportDefinition& report, const RDReportObject& object)
      : report_(report), object_(listed(object)), section_(object_.GetSection()), began_(isThere()) {}
  bool HasEnded() const { return began_ && !isThere(); }

 private:
  static const RDReportObject& listed(const RDReportObject& object) {
    const RDReportObject* grid = object.GetOwningGridObject();
    return grid ? *grid : object;
  }
  bool isThere() const {
    return report_.GetSectionIndex(section_) != kNotFound && section_->IndexOfObject(&object_) != kNotFound;
  }

  const RDReportDefinition& report_;
  const RDReportObject& object_;
  const RDSection* const section_;
  const bool began_;  // False for an object that is only being made.
};

}  // namespace

ObjectSectionNotice::ObjectSectionNotice(RDReportObject& object, uint16_t flags, uint16_t tag)
    : ObjectSectionNotice(object, object.GetSection(),
                          object.SpansSections() ? object.GetFullRect() : object.GetContentRect(),
                          object.HasConditionalFormulas(), flags) {
  this->tag = tag;
}

void tellObjectMoved(ObjectSectionNotice& notice) {
  RDReportDefinition& report = *notice.object.GetReportDefinition();
  const ObjectPresence presence(report, notice.object);
  report.Changed(ChangeObjectMoved, &notice);
  if (presence.HasEnded() || !notice.object.IsSubreportObject()) return;
  if (RDReportDefinition* subreport = static_cast<RDSubreportObject&>(notice.object).GetSubreportDefinition())
    subreport->Changed(ChangeSubreportMoved);
}

void SetSectionHeight(RDReportDefinition& report, RDSection& section, int32_t height, bool force,
                      uint16_t noticeValue) {
  if (!force) height = std::max(height, section.GetMinimumHeight());
  if (height == section.GetHeight()) return;
  if (section.IsInFormatEvent()) return section.SetHeight(height);  // The design stays as it is.
  SectionChangeNotice notice(section, section.GetHeight(), noticeValue);
  section.SetHeight(height);
  report.Changed(ChangeSectionHeight, &notice);
}

// ---- Where objects stand

RDReportObject& InsertObject(RDReportDefinition& report, std::unique_ptr<RDReportObject> inserted,
                             RDSection& section, const Rect& rect, int32_t index) {
  RDReportObject& object = section.InsertObject(std::move(inserted), index);
  object.SetRect(rect);
  ObjectRectNotice notice(object, &section, rect);
  report.Changed(ChangeObjectInserted, &notice);
  return object;
}

int32_t ChangeObjectOrder(RDReportDefinition& report, RDReportObject& object, ObjectOrder order) {
  RDSection* section = object.GetSection();
  const int32_t before = section ? section->IndexOfObject(&object) : kNotFound;
  if (before == kNotFound) return kNotFound;
  const auto& objects = section->GetObjects();
  const int32_t last = objects.GetSize() - 1;
  // One step is seen: it goes past the next object that is drawn in the same layer.
  const auto next = [&](int32_t step) {
    for (int32_t i = before + step; i >= 0 && i <= last; i += step)
      if (AreInOneLayer(*objects[i], object)) return i;
    return before;
  };
  int32_t index = before;
  switch (order) {
    case ObjectOrder::Forward: index = next(1); break;
    case ObjectOrder::ToFront: index = last; break;
    case ObjectOrder::Backward: index = next(-1); break;
    case ObjectOrder::ToBack: index = 0; break;
  }
  if (index == before) return kNotFound;
  section->SetObjectIndex(object, index);
  ObjectRectNotice notice(object, section, object.GetContentRect());
  report.Changed(ChangeObjectInserted, &notice);
  return index;
}

ErrorCode RemoveObject(RDReportDefinition& report, RDReportObject& object, bool deleted) {
  RDSection* section = object.GetSection();
  if (!section || section->IndexOfObject(&object) == kNotFound) return QMSetError(error::notSupported);
  object.DetachHorizontalGuidelines();
  object.DetachVerticalGuidelines();
  ObjectChangeEvent notice(object, deleted);
  const ObjectPresence presence(report, object);
  report.Changed(ChangeObjectRemoved, &notice);
  return presence.HasEnded() ? ErrorCode() : section->DeleteObject(object);
}

ErrorCode MoveObject(RDReportDefinition& report, RDReportObject& object, const Rect& rect, uint16_t flags,
                     uint16_t tag) {
  RDSection* section = object.GetSection();
  return section ? MoveObjectToSection(report, object, *section, rect, flags, tag)
                 : QMSetError(error::notSupported);
}

// A move that is refused, or that does not fit, changes nothing.
ErrorCode MoveObjectToSection(RDReportDefinition& report, RDReportObject& object, RDSection& target,
                              const Rect& wanted, uint16_t flags, uint16_t tag) {
  RDSection* source = object.GetSection();
  const bool staysInSection = source == &target;
  if (staysInSection && wanted == object.GetContentRect()) return 0;
  if (!staysInSection &&
      (!source || source->IndexOfObject(&object) == kNotFound || target.GetReportDefinition() != &report))
    return QMSetError(error::notSupported);
  const std::optional<Rect> rect =
      report.settings.kind == ReportKind::Columnar ? wanted : keptWithin(target.GetWidth(), object, wanted);
  if (!rect) return 0;

  auto* drawing = object.SpansSections() ? static_cast<RDDrawingObject*>(&object) : nullptr;
  ObjectSectionNotice notice(object, flags, tag);
  const int32_t bottom = (*object.GetAdornment())->GetOuterRect(*rect).bottom;
  if (!drawing && bottom > target.GetHeight()) {
    const ObjectPresence presence(report, object);
    SetSectionHeight(report, target, bottom, false, tag);
    if (presence.HasEnded() || (!staysInSection && report.GetSectionIndex(&target) == kNotFound))
      return QMSetError(error::notSupported);
  }
  if (!staysInSection) {
    object.DetachHorizontalGuidelines();  // they stay behind
    target.AddObject(source->RemoveObject(object));
  }
  object.SetRect(*rect);
  if (target.IsInFormatEvent()) return 0;
  if (drawing)
    followWithEnd(report, *drawing, {rect->right, rect->bottom}, drawing->GetEndSection() != source);

  tellObjectMoved(notice);
  return 0;
}

ErrorCode PlaceObject(RDReportDefinition& report, RDReportObject& object, RDSection& section, Point position,
                      int32_t index, uint16_t flags) {
  if (object.SpansSections())  // its height follows from the sections that it crosses
    static_cast<RDDrawingObject&>(object).RecomputeSpan(object.GetSection(), object.GetPosition());
  const Rect rect = object.GetContentRect().moved(position - object.GetPosition());
  const RDSection* const before = object.GetSection();
  if (auto e = MoveObjectToSection(report, object, section, rect, flags)) return e;
  // A host that heard of it may have deleted the object. One that found no room is still where it was.
  const auto isIn = [&](const RDSection* place) {
    return report.GetSectionIndex(place) != kNotFound && place->IndexOfObject(&object) != kNotFound;
  };
  if (!isIn(&section) && !isIn(before)) return QMSetError(error::notSupported);
  if (index >= 0) section.SetObjectIndex(object, index);
  static_cast<void>(object.UpdateAfterChange());  // it stands there in any case
  ObjectRectNotice notice(object, object.GetSection(), object.GetContentRect());
  report.Changed(ChangeObjectInserted, &notice);
  return 0;
}

// ---- How they look

ErrorCode SetFieldObjectValue(RDReportDefinition& report, RDFieldObject& object,
                              const RDFieldFormat& format) {
  if (auto e = object.SetFieldFormat(format)) return e;
  if (!inFormatEvent(object)) TellObjectChanged(object, ChangeFieldFormat);
  return 0;
}

void SetValueOfGroupNameObjects(RDReportDefinition& report, RDFieldObject& model,
                                const RDFieldFormat& format) {
  const RDFieldDefinition* name = model.GetFieldDefinition();
  if (!name || !name->IsGroupNameField()) return;
  for (const RDSection* section : report.GetSections())
    for (auto& object : section->GetObjects())
      if (object->IsFieldObject() && object->GetFieldDefinition() == name)
        static_cast<void>(static_cast<RDFieldObject&>(*object).SetFieldFormat(format));
}

ErrorCode SetObjectProperty(RDReportDefinition& report, RDReportObject& object, const RDFontColour& look) {
  if (auto e = setFontColour(object, look)) return e;
  if (!inFormatEvent(object)) TellObjectChanged(object, ChangeObjectFont);
  return 0;
}

ErrorCode SetObjectFormat(RDReportDefinition& report, RDReportObject& object,
                          const RDReportObjectFormat& format) {
  ObjectFormatNotice notice(object, object.HasConditionalFormulas());
  if (auto e = object.SetObjectFormat(format)) return e;
  if (!inFormatEvent(object)) report.Changed(ChangeObjectFormat, &notice);
  return 0;
}

void SetTextAlignment(RDReportDefinition& report, RDTextObject& text, VRAlignment alignment) {
  text.SetHorAlignment(alignment);
  TellObjectChanged(text, ChangeTextAlignment);
}

ErrorCode RecropPicture(RDReportDefinition& report, RDGraphicObject& picture, const PictureScale& scale) {
  if (auto e = guarded([&] { picture.ComputeCropScale(scale); })) return e;
  TellObjectChanged(picture, ChangeObjectContent);
  return 0;
}

// ---- Over all sections

ErrorCode DeleteChartObjects(RDReportDefinition& report) {
  for (RDSection* section : report.GetSections())
    if (auto e = section->DeleteChartObjects()) return e;
  return 0;
}

// ---- Arranging

void ToggleSectionSuppress(RDReportDefinition& report, RDSection& section) {
  RDSectionOptions options;
  options.Assign(section.GetSectionOptions());
  options.edit().suppress = !section.GetSectionOptions()->suppress;
  section.SetSectionOptions(options);
  SectionIndexNotice notice(section, 1);  // 1: it was suppressed, or is not any more
  report.Notify(ChangeSectionVisibility, &notice);
  report.Changed(ChangeSections);
}

// Clients hear of it before the option changes, and also if it does not apply to the area.
void ToggleAreaHideForDrillDown(RDReportDefinition& report, RDArea& area) {
  AreaChangeNotice notice(area);
  report.Notify(ChangeAreaOptions, &notice);
  if (!area.GetOptions().Applies(SectionOption::HideForDrillDown)) return;
  bool& hidden = area.GetOptions().edit().hideForDrillDown;
  hidden = !hidden;
  report.Changed(ChangeGroups);
}

void RemoveAllSubreportObjects(RDReportDefinition& report) {
  for (size_t left = report.GetSubreportObjects().size(); left-- && !report.GetSubreportObjects().empty();)
    if (RemoveObject(report, *report.GetSubreportObjects().front())) return;
}

void DeleteCrossTabsUsingField(RDReportDefinition& report, const RDFieldDefinition& field) {
  removeUsers(
      report, &field, [&] { return int32_t(report.GetCrossTabs().size()); },
      [&](int32_t i) { return report.GetCrossTabs()[i]; });
}

void DeleteObjectsUsingField(RDReportDefinition& report, const RDFieldDefinition& field) {
  const RDFieldDefinition* const used = &field;
  // A host that hears of it may delete sections.
  const auto objectsOf = [&](size_t i) -> const QMOwnerArray<RDReportObject>* {
    return i < report.GetSections().size() ? &report.GetSections()[i]->GetObjects() : nullptr;
  };
  for (size_t i = 0; i < report.GetSections().size(); ++i)
    removeUsers(
        report, used, [&] { return objectsOf(i) ? objectsOf(i)->GetSize() : 0; },
        [&](int32_t n) { return (*objectsOf(i))[n]; });
}

}  // namespace vr
