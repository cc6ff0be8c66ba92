/*
 * Carries out what clients ask of a section: its name, height and options, the deletion of its
 * objects, and the event that is fired when it is formatted. Changing the design records a change,
 * which a host can hear of and answer with changes of its own, so DeleteObject looks for its
 * object again afterwards. The event works the other way round: the engine starts from a section,
 * takes the proxy that it already has and calls the sinks there.
 */
#include "automation/structure/section_proxy.h"

#include "automation/report/formatting_info.h"
#include "automation/served/collection.h"
#include "automation/served/rename.h"
#include "framework/base/text.h"
#include "platform/com/variant.h"
#include "report/bands/design_limits.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/needs/automation.h"
#include "report/objects/report_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Takes a position, a name in upper or lower case, or the object itself. It throws if nothing
// fits, so callers need no check for null.
RDReportObject& objectOfSection(const RDSection& section, const ServedBody& body, const VARIANT& which) {
  const QMOwnerArray<RDReportObject>& objects = section.GetObjects();
  if (IsVariantInteger(which)) {
    const Result<RDReportObject*> found = itemOf(objects, VariantToLong(which));
    refuse(found.status);
    return *found.value;
  }
  RDReportObject* found = nullptr;
  if (IsVariantString(which)) {
    const auto named = std::ranges::find_if(objects, [name = VariantToString(which)](auto& object) {
      return equalInAnyCase(object->GetName(), name);
    });
    if (named != objects.end()) found = named->get();
  } else {
    found = dynamic_cast<RDReportObject*>(engineObject(body.document(), which));
  }
  // Catches both a name that matched nothing and an object that stands in another section.
  if (section.IndexOfObject(found) == kNotFound) throw COleException(E_INVALIDARG);
  return *found;
}

// The text above a column of the details that names the field.
RDTextObject* headingOf(const RDReportObject& object) {
  // Objects other than fields, and fields outside the details or without a column heading, give
  // null. DeleteObject then has just the object itself to remove.
  const RDFieldDefinition* field = object.IsFieldObject() ? object.GetFieldDefinition() : nullptr;
  if (!field || object.GetSection()->GetAreaKind() != AreaKind::Detail || field->GetColumnHeading().empty())
    return nullptr;
  const RDSection* header = object.GetReportDefinition()->GetSection(AreaKind::Page);
  return header ? header->FindHeadingTextObject(*field) : nullptr;
}

}  // namespace

Status RDSectionProxy::SetName(Ready, const std::string& name) {
  return renameObject(*this, object(), name);
}

int16_t RDSectionProxy::Number() const {
  return int16_t(report().GetSectionIndex(&object()));
}

Status RDSectionProxy::SetHeight(Editable, int32_t height) {
  // Only the upper limit is checked here. SetSectionHeight sees to the lower one, which depends on
  // the section's objects.
  if (height > kLongestDesignLength) return E_INVALIDARG;
  RecordChange();
  SetSectionHeight(report(), object(), height);
  return {};
}

Status RDSectionProxy::ApplyOptions(const RDSectionOptions& options, SectionOption changed) {
  RDSection& section = object();
  // This option is no property for clients. The design keeps its own.
  const bool placesFreely = section.GetDesignOptions()->freeFormPlacement;
  section.SetSectionOptions(options);
  // During a format event the options are set, but the design options stay as they are and no
  // change is recorded or announced.
  if (section.IsInFormatEvent()) return {};
  section.GetDesignOptions().edit().freeFormPlacement = placesFreely;
  RecordChange();
  // 1 if its visibility has changed
  SectionIndexNotice notice(section, changed == SectionOption::Suppress);
  report().Changed(ChangeSections, &notice);
  return {};
}

Status RDSectionProxy::DeleteObject(Ready, const VARIANT& which) {
  RDReportObject& object = objectOfSection(this->object(), *this, which);
  // The heading is found through the object's field, so it must be sought and removed while the
  // object still exists.
  if (RDTextObject* heading = headingOf(object))
    if (auto e = RemoveObject(report(), *heading)) return e;
  RecordChange();
  if (this->object().IndexOfObject(&object) == kNotFound) return {};  // A host that heard of it was faster.
  return RemoveObject(report(), object);
}

bool hasFormatEvent(const RDSection& section) {
  // A section without a proxy has no client that could listen, so none is made just to ask.
  auto* proxy = static_cast<RDSectionProxy*>(section.GetExistingProxy());
  return proxy && proxy->formatEvents().hasSinks();
}

// Each printed section that a client holds comes here, mostly for nobody. So its proxy is not asked whether
// it has events: that takes longer than all else.
void fireSectionFormatEvent(RDSection& section, DSRecordReader* reader) {
  constexpr int32_t kFormat = 1;  // the event's dispatch id (model/ids.vri)
  // The proxy is used without a test for null, so this may be called only for a section that
  // already has one.
  EventPoint& event = static_cast<RDSectionProxy*>(section.GetExistingProxy())->formatEvents();
  auto* report = event.hasSinks() ? dynamic_cast<RDReportDocument*>(section.GetDocument()) : nullptr;
  if (!report) return;
  // Both scopes last until the function ends and so cover the whole call of the sinks. Options
  // that a sink sets meanwhile take the short way through ApplyOptions.
  const RDSection::FormatEventScope changes(section);
  const ReportFaces::EventScope handled(report->GetFaces(), reader);
  VARIANT argument{};
  argument.vt = VT_DISPATCH;
  const Kept<CMFormattingInfo> info = makeKept<CMFormattingInfo>(*report);
  const ComPtr<IDispatch> held(info->GetIDispatch(/*addRef=*/false));
  // The argument only borrows the pointer and is not cleared afterwards, so held must outlive the
  // call of fire.
  argument.pdispVal = held.get();
  event.fire(kFormat, {&argument, 1});
}

}  // namespace vr
