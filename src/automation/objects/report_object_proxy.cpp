#include "automation/objects/report_object_proxy.h"

#include "automation/served/rename.h"
#include "framework/document/running_command.h"
#include "platform/base/enum_size.h"
#include "platform/base/enum_value.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/objects/object_fonts.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/formats/font_colour.h"
#include "report/objects/field_object.h"

namespace vr {
namespace {

constexpr int32_t kLeastSize = 60;  // twips

constexpr bool isWithin(int32_t twips, int32_t least) {
  return twips >= least && twips <= kLongestDesignLength;
}

constexpr std::pair<ObjectTrait, VRObjectKind> kKinds[] = {
    {ObjectTrait::Field, vrFieldObject},
    {ObjectTrait::Text, vrTextObject},
    {ObjectTrait::Subreport, vrSubreportObject},
    {ObjectTrait::BlobField, vrBlobFieldObject},
    {ObjectTrait::CrossTab, vrCrossTabObject},
    {ObjectTrait::Ole, vrOleObject},
    {ObjectTrait::Chart, vrGraphObject},
    {ObjectTrait::Line, vrLineObject},
    {ObjectTrait::Box, vrBoxObject},
    {ObjectTrait::Map, vrMapObject},
    {ObjectTrait::OlapGrid, vrOlapGridObject},
};

constexpr uint16_t kDegrees[] = {0, 90, 270};  // by VRRotationAngle
static_assert(std::size(kDegrees) == enumSize<VRRotationAngle>());

constexpr auto kCloseAtPageBreak =
    objectFormat<&ObjectLook::notClosedAtPageBreak>(ObjectAttribute::CloseAtPageBreak).opposite();

}  // namespace

RDReportObject& RDReportObjectProxy::object() const {
  return static_cast<RDReportObject&>(engineObjectOf(*this));
}

bool RDReportObjectProxy::isInFormatEvent() const {
  const RDSection* section = object().GetSection();
  return section && section->IsInFormatEvent();
}

const std::string& RDReportObjectProxy::Name() const {
  return object().GetName();
}

Status RDReportObjectProxy::SetName(Ready, const std::string& name) {
  return renameObject(*this, object(), name);
}

VRObjectKind RDReportObjectProxy::Kind() const {
  for (auto [trait, kind] : kKinds)
    if (object().kind().hasAny(trait)) return kind;
  return {};
}

RDSection* RDReportObjectProxy::Parent() const {
  return object().GetSection();
}

// ---- Where it is

int32_t RDReportObjectProxy::Left() const {
  return object().GetFullRect().left;
}
int32_t RDReportObjectProxy::Top() const {
  return object().GetFullRect().top;
}
int32_t RDReportObjectProxy::Width() const {
  return object().GetWidth();
}
int32_t RDReportObjectProxy::Height() const {
  return object().GetHeight();
}

Status RDReportObjectProxy::place(const Rect& content) {
  if (std::max(content.right, content.bottom) > kLongestDesignLength) return E_INVALIDARG;
  RecordChange();
  return MoveObject(*object().GetReportDefinition(), object(), content);
}

Status RDReportObjectProxy::SetLeft(Editable, int32_t left) {
  if (!isWithin(left, 0)) return E_INVALIDARG;
  return place(object().GetContentRect().moved({left - Left(), 0}));
}

Status RDReportObjectProxy::SetTop(Editable, int32_t top) {
  if (top < 0) return QMSetError(error::invalidNegativeValue);
  if (!isWithin(top, 0)) return E_INVALIDARG;
  return place(object().GetContentRect().moved({0, top - Top()}));
}

Status RDReportObjectProxy::SetWidth(Editable, int32_t width) {
  if (!isWithin(width, kLeastSize)) return E_INVALIDARG;
  Rect content = object().GetContentRect();
  content.right = content.left + width;
  return place(content);
}

Status RDReportObjectProxy::SetHeight(Editable, int32_t height) {
  if (!isWithin(height, object().IsDrawingObject() ? 0 : kLeastSize)) return E_INVALIDARG;
  Rect content = object().GetContentRect();
  content.bottom = content.top + height;
  return place(content);
}

// ---- Formats

// A thicker frame may reach over the section's edge, or farther than before. Then the object moves inwards.
Status RDReportObjectProxy::ApplyAdornment(const RDAdornmentType& border) {
  refuse(admits(Need::Editable));
  RDReportObject& object = this->object();
  RDReportDefinition& report = *object.GetReportDefinition();
  if (object.GetOwningGridObject() && !isInFormatEvent()) {  // The grid makes room for it.
    RecordChange();
    return doWithoutHistory(ChangeAdornmentCommand(*report.GetDocument(), object, border));
  }
  const Rect before = object.GetFullRect();
  const bool mayChange = object.MayGrow() || object.HasConditionalFormulas();
  ObjectSectionNotice notice(object, object.GetSection(), before, mayChange, /*flags=*/1);
  if (auto e = object.SetAdornment(border)) return e;
  RecordChange();
  const Rect outer = border->GetOuterRect(object.GetContentRect());
  const Point inwards{std::max(std::min(before.left, 0) - outer.left, 0),
                      std::max(std::min(before.top, 0) - outer.top, 0)};
  if (inwards != Point{})
    if (auto e = MoveObject(report, object, object.GetContentRect().moved(inwards))) return e;
  if (!this->object().IsDrawingObject())
    object.GetSection()->GrowTo(border->GetOuterRect(object.GetContentRect()).bottom);
  static_cast<void>(this->object());  // ends the call if a host that heard of it has deleted the object
  if (!isInFormatEvent()) tellObjectMoved(notice);
  return {};
}

Status RDReportObjectProxy::ApplyObjectFormat(const RDReportObjectFormat& format) {
  refuse(admits(Need::Editable));
  RecordChange();
  return SetObjectFormat(*object().GetReportDefinition(), object(), format);
}

Status RDReportObjectProxy::ApplyTextFormat(const RDFontColour& look) {
  refuse(admits(Need::Editable));
  RecordChange();
  const auto change = [&] {
    const ErrorCode e = SetObjectProperty(*object().GetReportDefinition(), object(), look);
    static_cast<void>(object());  // ends the call if a host that heard of it has deleted the object
    return e;
  };
  return isInFormatEvent() || !look.GetFont() ? change() : GrowWithFont(object(), *look.GetFont(), change);
}

bool RDReportObjectProxy::CloseAtPageBreak() const {
  return kCloseAtPageBreak.get(*this);
}
Status RDReportObjectProxy::SetCloseAtPageBreak(bool on) {
  return kCloseAtPageBreak.put(*this, on);
}

Result<VRRotationAngle> RDReportObjectProxy::TextRotationAngle() const {
  // For an angle without a number in the object model the search gives 3, which becomes 0: vrRotate0.
  const uint16_t degrees = (*object().GetObjectFormat())->rotation;
  return VRRotationAngle(std::max<ptrdiff_t>(0, std::ranges::find(kDegrees, degrees) - kDegrees) % 3);
}

Status RDReportObjectProxy::SetTextRotationAngle(Editable, VRRotationAngle angle) {
  if (!isKnownValue(angle)) return E_INVALIDARG;
  RDReportObjectFormat format = *object().GetObjectFormat();
  if (format->rotation == kDegrees[angle]) return {};
  format.edit().rotation = kDegrees[angle];
  format.SetFormula(ObjectAttribute::Rotation, nullptr);
  if (auto s = ApplyObjectFormat(format)) return s;
  object().InvalidateLayout();
  return {};
}

// ---- What the report tells its proxies

static ConnectedFont* fontObjectOf(RDReportObject& object) {
  auto* proxy = dynamic_cast<RDReportObjectProxy*>(object.GetExistingProxy());
  return proxy ? proxy->fontObject() : nullptr;
}

void refreshFontObject(RDReportObject& object) {
  if (ConnectedFont* font = fontObjectOf(object)) font->Refresh(object.GetFont());
}

// Despite its name, it keeps the font object and brings it up to date. A text tells only that it has changed,
// so clients are told of all properties that the change may concern.
void releaseFontObject(RDReportObject& object) {
  constexpr int32_t kOfTexts[] = {120, 118, 117, 499, 502, 504, 505, 506};  // dispatch ids
  refreshFontObject(object);
  if (object.IsTextObject())
    for (int32_t id : kOfTexts) object.FirePropertyChange(id);
}

// ---- The copies that a put changes

const RDAdornmentType& BorderCopy::current(const RDReportObjectProxy& proxy) {
  return *proxy.object().GetAdornment();
}
Status BorderCopy::apply(After) {
  return proxy_.ApplyAdornment(copy_);
}

const RDReportObjectFormat& ObjectFormatCopy::current(const RDReportObjectProxy& proxy) {
  return *proxy.object().GetObjectFormat();
}
Status ObjectFormatCopy::apply(After) {
  return proxy_.ApplyObjectFormat(copy_);
}

FieldFormatCopy::FieldFormatCopy(RDReportObjectProxy& proxy) : proxy_(proxy), copy_(whole(proxy)) {}

const RDFieldFormat& FieldFormatCopy::whole(const RDReportObjectProxy& proxy) {
  return *proxy.object().GetFieldFormat();
}

static FieldType shownType(const RDReportObjectProxy& proxy) {
  return proxy.object().GetFieldDefinition()->GetValueType();
}

bool FieldFormatCopy::showsCurrency(const RDReportObjectProxy& proxy) {
  return shownType(proxy) == FieldType::Currency;
}

Status FieldFormatCopy::apply(After after) {
  refuse(proxy_.admits(Need::Editable));
  if (after == Departs) {
    copy_.common.edit().useSystemDefaults = false;
    if (shownType(proxy_) == FieldType::Date)
      copy_.date.edit().windowsDefaultType = vrNotUsingWindowsDefaults;
  }
  proxy_.RecordChange();
  return SetFieldObjectValue(*proxy_.object().GetReportDefinition(),
                             static_cast<RDFieldObject&>(proxy_.object()), copy_);
}

}  // namespace vr
