// Edits of sections, objects and the report's own guidelines, each with its notice.
#include "framework/options/options_store.h"
#include "report/bands/rulers.h"
#include "report/bands/section.h"
#include "report/definition/column_arranger.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/formats/border.h"
#include "report/formats/font_colour.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/picture_object.h"
#include "report/objects/subreport_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr int32_t kLeastWidth = 2;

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
// but in no later section than before, unless it begins there.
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

// Each guideline enters its position for the first of the edges that lies on it.
void noteGuidelines(
    const RDRulerDefinition* ruler, GuidelinePositions& positions,
    std::initializer_list<std::pair<GuidelinePositions::Edge, std::optional<int32_t>>> edges) {
  if (!ruler) return;
  for (auto& guideline : ruler->GetGuidelines()) {
    const int32_t at = guideline->GetPosition();
    const auto edge = std::ranges::find_if(edges, [&](auto& one) { return one.second == at; });
    if (edge != edges.end()) positions.at[edge->first] = at;
  }
}

}  // namespace

ObjectSectionNotice::ObjectSectionNotice(RDReportObject& object, uint16_t flags, uint16_t tag)
    : ObjectSectionNotice(object, object.GetSection(),
                          object.SpansSections() ? object.GetFullRect() : object.GetContentRect(),
                          object.HasConditionalFormulas(), flags) {
  this->tag = tag;
}

void tellObjectMoved(ObjectSectionNotice& notice) {
  notice.object.GetReportDefinition()->Changed(ChangeObjectMoved, &notice);
  if (notice.object.IsSubreportObject())
    if (RDReportDefinition* subreport =
            static_cast<RDSubreportObject&>(notice.object).GetSubreportDefinition())
      subreport->Changed(ChangeSubreportMoved);
}

void RDReportDefinition::SetSectionHeight(RDSection& section, int32_t height, bool force,
                                          uint16_t noticeValue) {
  if (!force) height = std::max(height, section.GetMinimumHeight());
  if (height == section.GetHeight()) return;
  if (section.IsInFormatEvent()) return section.SetHeight(height);  // The design stays as it is.
  SectionChangeNotice notice(section, section.GetHeight(), noticeValue);
  section.SetHeight(height);
  Changed(ChangeSectionHeight, &notice);
}

// ---- Where objects stand

RDReportObject& RDReportDefinition::InsertObject(std::unique_ptr<RDReportObject> inserted, RDSection& section,
                                                 const Rect& rect, int32_t index) {
  RDReportObject& object = section.InsertObject(std::move(inserted), index);
  object.SetRect(rect);
  ObjectRectNotice notice(object, &section, rect);
  Changed(ChangeObjectInserted, &notice);
  return object;
}

int32_t RDReportDefinition::ChangeObjectOrder(RDReportObject& object, ObjectOrder order) {
  RDSection* section = object.GetSection();
  const int32_t before = section ? section->IndexOfObject(&object) : kNotFound;
  if (before == kNotFound) return kNotFound;
  const int32_t last = section->GetObjects().GetSize() - 1;
  int32_t index = before;
  switch (order) {
    case ObjectOrder::Forward: index = std::min(before + 1, last); break;
    case ObjectOrder::ToFront: index = last; break;
    case ObjectOrder::Backward: index = std::max(before - 1, 0); break;
    case ObjectOrder::ToBack: index = 0; break;
  }
  if (index == before) return kNotFound;
  section->SetObjectIndex(object, index);
  ObjectRectNotice notice(object, section, object.GetContentRect());
  Changed(ChangeObjectInserted, &notice);
  return index;
}

ErrorCode RDReportDefinition::RemoveObject(RDReportObject& object, bool deleted) {
  RDSection* section = object.GetSection();
  if (!section || section->IndexOfObject(&object) == kNotFound) return QMSetError(error::notSupported);
  object.DetachHorizontalGuidelines();
  object.DetachVerticalGuidelines();
  ObjectChangeEvent notice(object, deleted);
  Changed(ChangeObjectRemoved, &notice);
  return section->DeleteObject(object);
}

ErrorCode RDReportDefinition::MoveObject(RDReportObject& object, const Rect& rect, uint16_t flags,
                                         uint16_t tag) {
  RDSection* section = object.GetSection();
  return section ? MoveObjectToSection(object, *section, rect, flags, tag) : QMSetError(error::notSupported);
}

// A move that is refused, or that does not fit, changes nothing.
ErrorCode RDReportDefinition::MoveObjectToSection(RDReportObject& object, RDSection& target,
                                                  const Rect& wanted, uint16_t flags, uint16_t tag) {
  RDSection* source = object.GetSection();
  const bool staysInSection = source == &target;
  if (staysInSection && wanted == object.GetContentRect()) return 0;
  if (!staysInSection &&
      (!source || source->IndexOfObject(&object) == kNotFound || target.GetReportDefinition() != this))
    return QMSetError(error::notSupported);
  const std::optional<Rect> rect =
      settings.kind == ReportKind::Columnar ? wanted : keptWithin(target.GetWidth(), object, wanted);
  if (!rect) return 0;

  auto* drawing = object.SpansSections() ? static_cast<RDDrawingObject*>(&object) : nullptr;
  ObjectSectionNotice notice(object, flags, tag);
  const int32_t bottom = (*object.GetAdornment())->GetOuterRect(*rect).bottom;
  if (!drawing && bottom > target.GetHeight()) SetSectionHeight(target, bottom, false, tag);
  if (!staysInSection) {
    object.DetachHorizontalGuidelines();  // they stay behind
    target.AddObject(source->RemoveObject(object));
  }
  object.SetRect(*rect);
  if (target.IsInFormatEvent()) return 0;
  if (drawing)
    followWithEnd(*this, *drawing, {rect->right, rect->bottom}, drawing->GetEndSection() != source);

  tellObjectMoved(notice);
  return 0;
}

ErrorCode RDReportDefinition::PlaceObject(RDReportObject& object, RDSection& section, Point position,
                                          int32_t index, uint16_t flags) {
  if (object.SpansSections())  // its height follows from the sections that it crosses
    static_cast<RDDrawingObject&>(object).RecomputeSpan(object.GetSection(), object.GetPosition());
  const Rect rect = object.GetContentRect().moved(position - object.GetPosition());
  if (auto e = MoveObjectToSection(object, section, rect, flags)) return e;
  if (index >= 0) section.SetObjectIndex(object, index);
  static_cast<void>(object.UpdateAfterChange());  // it stands there in any case
  ObjectRectNotice notice(object, object.GetSection(), object.GetContentRect());
  Changed(ChangeObjectInserted, &notice);
  return 0;
}

// ---- How they look

ErrorCode RDReportDefinition::SetFieldObjectValue(RDFieldObject& object, const RDFieldFormat& format) {
  if (auto e = object.SetFieldFormat(format)) return e;
  if (!inFormatEvent(object)) TellObjectChanged(object, ChangeFieldFormat);
  return 0;
}

void RDReportDefinition::SetValueOfGroupNameObjects(RDFieldObject& model, const RDFieldFormat& format) {
  const RDFieldDefinition* name = model.GetFieldDefinition();
  if (!name || !name->IsGroupNameField()) return;
  for (const RDSection* section : sections_)
    for (auto& object : section->GetObjects())
      if (object->IsFieldObject() && object->GetFieldDefinition() == name)
        static_cast<void>(static_cast<RDFieldObject&>(*object).SetFieldFormat(format));
}

ErrorCode RDReportDefinition::SetObjectProperty(RDReportObject& object, const RDFontColour& look) {
  if (auto e = setFontColour(object, look)) return e;
  if (!inFormatEvent(object)) TellObjectChanged(object, ChangeObjectFont);
  return 0;
}

ErrorCode RDReportDefinition::SetObjectFormat(RDReportObject& object, const RDReportObjectFormat& format) {
  ObjectFormatNotice notice(object, object.HasConditionalFormulas());
  if (auto e = object.SetObjectFormat(format)) return e;
  if (!inFormatEvent(object)) Changed(ChangeObjectFormat, &notice);
  return 0;
}

void RDReportDefinition::SetTextAlignment(RDTextObject& text, VRAlignment alignment) {
  text.SetHorAlignment(alignment);
  TellObjectChanged(text, ChangeTextAlignment);
}

ErrorCode RDReportDefinition::RecropPicture(RDGraphicObject& picture, const PictureScale& scale) {
  if (auto e = guarded([&] { picture.ComputeCropScale(scale); })) return e;
  TellObjectChanged(picture, ChangeObjectContent);
  return 0;
}

// ---- Over all sections

ErrorCode RDReportDefinition::DeleteChartObjects() {
  for (RDSection* section : sections_)
    if (auto e = section->DeleteChartObjects()) return e;
  return 0;
}

void RDReportDefinition::CollectBoxes(std::vector<RDDrawingObject*>& boxes) const {
  for (const RDSection* section : sections_) section->CollectBoxes(boxes);
}

void RDReportDefinition::CollectLines(std::vector<RDDrawingObject*>& lines) const {
  for (const RDSection* section : sections_) section->CollectLines(lines);
}

std::vector<RDDrawingObject*> RDReportDefinition::CollectObjectsSpanning(const RDSection& section,
                                                                         int32_t position) const {
  std::vector<RDDrawingObject*> crossing;
  const int32_t here = GetSectionIndex(&section), lastStart = position > 0 ? here : here - 1;
  for (int32_t start = 0; start <= lastStart; ++start)
    for (auto& object : sections_[start]->GetObjects()) {
      if (!object->SpansSections() || (start == here && object->GetPosition().y > position)) continue;
      auto& drawing = static_cast<RDDrawingObject&>(*object);
      const int32_t end = GetSectionIndex(drawing.GetEndSection());
      if (end > here || (end == here && drawing.endPoint.y >= position)) crossing.push_back(&drawing);
    }
  return crossing;
}

int32_t RDReportDefinition::GetContentWidth() const {
  int32_t width = 0;
  for (const RDSection* section : sections_) width = std::max(width, section->GetContentWidth());
  return width;
}

bool RDReportDefinition::HasSectionObjectWithFlag() const {
  return std::ranges::any_of(sections_, [](const RDSection* s) { return s->HasMarkedObject(true); });
}

ObjectLocation RDReportDefinition::GetObjectLocation(const RDReportObject& object) const {
  ObjectLocation location;
  const int32_t index = GetSectionIndex(object.GetSection());
  if (index != kNotFound && sections_[index]->FindElement(object, location))
    location.section = uint16_t(index);
  return location;
}

RDReportObject* RDReportDefinition::GetObjectAtLocation(const ObjectLocation& location) const {
  return location.section < sections_.size() ? sections_[location.section]->GetElement(location) : nullptr;
}

// ---- Guidelines

RDGuideline& RDReportDefinition::AddGuideline(int32_t position, int32_t index) {
  if (!ruler_) ruler_ = std::make_unique<RDHorizontalRulerDefinition>(this);
  RDGuideline& guideline = ruler_->CreateGuideline(index);
  guideline.SetPosition(position);
  Changed(ChangeGuidelines);
  return guideline;
}

void RDReportDefinition::DeleteGuideline(RDGuideline& guideline) {
  if (!ruler_ || !ruler_->DeleteGuideline(&guideline)) return;
  if (ruler_->GetGuidelines().IsEmpty()) ruler_.reset();
  Changed(ChangeGuidelines);
}

int32_t RDReportDefinition::GetGuidelineIndex(const RDGuideline* guideline) const {
  return ruler_ ? ruler_->GetGuidelines().Find(guideline) : kNotFound;
}

RDGuideline* RDReportDefinition::GetGuideline(int32_t index) const {
  return ruler_ ? ruler_->GetGuideline(index) : nullptr;
}

GuidelinePositions RDReportDefinition::GetGuidelineSnapPositions(const Rect& rect,
                                                                 std::optional<int32_t> baseline,
                                                                 const RDReportObject& object) const {
  using enum GuidelinePositions::Edge;
  if (baseline) *baseline += rect.top;
  GuidelinePositions positions;
  noteGuidelines(ruler_.get(), positions,
                 {{Left, rect.left}, {Right, rect.right}, {HorizontalCentre, (rect.left + rect.right) / 2}});
  noteGuidelines(object.GetSection() ? object.GetSection()->GetRuler() : nullptr, positions,
                 {{Baseline, baseline},
                  {Top, rect.top},
                  {Bottom, rect.bottom},
                  {VerticalCentre, (rect.top + rect.bottom) / 2}});
  return positions;
}

// ---- Arranging

ErrorCode RDReportDefinition::AutoArrange(ArrangeOptions options) {
  if (settings.kind != ReportKind::Columnar) return 0;
  if (auto e = ArrangeObjects(options)) return e;
  for (RDSection* section : sections_) section->RemoveUnusedGuidelines(false);
  Changed(ChangeSections);
  return 0;
}

ErrorCode RDReportDefinition::ArrangeObjects(ArrangeOptions options) {
  ruler_.reset();
  Notify(ChangeGuidelines);
  for (RDSection* section : sections_) section->AttachObjectsToGuidelines({.fill = true, .refit = true});
  ColumnArranger(*document_).Run(options);
  for (RDSection* section : sections_)
    if (section->IsHeader() || section->GetAreaKind() != AreaKind::Page) section->FitToContents(false);
  return 0;
}

}  // namespace vr
