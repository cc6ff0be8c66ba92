/*
 * Keeps the subreports that the user opens or makes until one is placed, and closes those that are
 * not wanted. There are two slots: opened_ for the report of a designer or a file, made_ for one
 * from the report expert or one that is placed already. `source` decides which slot counts. links_
 * points to the document whose links it holds, so it is emptied when that document is closed, and
 * compared with the present one before it is handed out. Open or TakeCreated fills a slot; Finish
 * or Discard ends the choice.
 */
#include "designer/experts/subreport/subreport_choice.h"

#include "designer/database/environment/host_project.h"
#include "designer/experts/report_expert_info.h"
#include "framework/document/history.h"
#include "framework/files/temp_file.h"
#include "platform/com/dispatch.h"
#include "platform/com/safe_array.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_object.h"

namespace vr {
namespace {

// Null: the element is no object.
ComPtr<IDispatch> designerAt(const SAFEARRAY* array, VarType type, int32_t place) {
  Variant element;
  if (type == VT_DISPATCH) {
    // SafeArrayGetElement adds a reference to the object that it copies out. The type is set after
    // success, so a failed read leaves the variant empty.
    if (failed(SafeArrayGetElement(array, &place, &element.pdispVal))) return {};
    element.vt = VT_DISPATCH;
  } else if (type != VT_VARIANT || failed(SafeArrayGetElement(array, &place, element.out()))) {
    return {};
  }
  return ComPtr<IDispatch>(element.vt == VT_DISPATCH ? element.pdispVal : nullptr);
}

// The subreport is named after the designer, and follows no file.
ErrorCode importFromDesigner(RDReportDocument& container, IDispatch* designer, UnplacedSubreport& opened) {
  std::string name;
  ComPtr<IDispatch> report;
  RDTempFile file;
  file.CreateTempFile("~vr");
  // SaveReport is handed the path alone, so our own handle is closed first.
  file.Close();
  if (DispatchGetProperty(designer, "Name", name) != S_OK ||
      DispatchGetObject(designer, "Designer", report) != S_OK || !report ||
      failed(callMethod(report.get(), "SaveReport", {file.GetFilePath()})))
    return QMSetError(error::reportNotLoaded);
  if (auto e = importSubreport(container, file.GetFilePath(), opened, name)) return e;
  opened.get()->importInfo = {};
  return 0;
}

}  // namespace

HostDesigners::HostDesigners(const VARIANT& given, IDispatch* components) : components(components) {
  Variant array;
  VarType type{};
  int32_t first = 0, last = -1;
  // VariantCopyInd also follows a variant that is passed by reference. Whatever is no array of one
  // dimension leaves the list empty.
  if (failed(VariantCopyInd(&array, &given)) || !(array.vt & VT_ARRAY) ||
      SafeArrayGetDim(array.parray) != 1 || failed(SafeArrayGetVartype(array.parray, &type)) ||
      failed(SafeArrayGetLBound(array.parray, 1, &first)) ||
      failed(SafeArrayGetUBound(array.parray, 1, &last)))
    return;
  // The bounds are the array's own: 1 to 3 fills designers[0] to designers[2]. An element that is
  // no object keeps its place as null, so the numbers of the others still fit.
  for (int32_t i = first; i <= last; ++i) designers.push_back(designerAt(array.parray, type, i));
}

// `source` looks at `host`, as `given` has been moved from by then. This relies on `host` being
// declared before `source`.
SubreportChoice::SubreportChoice(RDReportDocument& container, HostDesigners given)
    : container(container),
      host(std::move(given)),
      source(host.designers.empty() ? SubreportSource::Created : SubreportSource::Designer) {}

// Defined here, where ReportExpertInfo is complete, as the unique_ptr `changes` needs that to
// delete it.
SubreportChoice::~SubreportChoice() = default;

RDReportDocument* SubreportChoice::GetSubreportDocument() const {
  return source == SubreportSource::Created ? made_.get() : opened_.get();
}

// ---- The subreports

void SubreportChoice::close(UnplacedSubreport& subreport) {
  if (!subreport.get()) return;
  // links_ holds plain pointers to documents, so it is emptied before the document goes.
  if (std::ranges::count(links_.subreports, subreport.get())) links_ = {};
  subreport.Set(nullptr);
}

SubreportChoice::Origin SubreportChoice::chosenOrigin() const {
  // The part that the source does not use gets a fixed value, so a change to it does not make the
  // open report count as another. With designer 0 chosen, the origin stays {Designer, "", 0}
  // whatever the file name is.
  return source == SubreportSource::File ? Origin{source, file, -1} : Origin{source, {}, designer};
}

bool SubreportChoice::IsOpen() const {
  return opened_.get() && openedFrom_ == chosenOrigin();
}

ErrorCode SubreportChoice::Open() {
  if (IsOpen()) return 0;
  // The former report goes before the new one is read. After a failure nothing is open, and the
  // next call tries again.
  close(opened_);
  openedFrom_.reset();
  ErrorCode failure = 0;
  // Whatever is not File is taken for a designer, so this is not to be called for Created. The
  // number is -1 when the list has no selection.
  if (source == SubreportSource::File)
    failure = importSubreport(container, file, opened_);
  else if (designer < 0 || size_t(designer) >= host.designers.size())
    failure = QMSetError(error::reportNotLoaded);
  else
    failure = guarded(
        [&] { return importFromDesigner(container, host.designers[size_t(designer)].get(), opened_); });
  if (!failure) openedFrom_ = chosenOrigin();
  return failure;
}

ErrorCode SubreportChoice::TakeCreated(RDReportDocument& created) {
  // The expert may hand back the same document after changing it. Closing it then would also drop
  // its links.
  if (made_.get() != &created) close(made_);
  made_.Set(&created);
  // IsPlaced looks at made_, so it is asked after Set. A placed subreport keeps its old name until
  // NamePlaced.
  if (!IsPlaced()) created.SetReportName(name);
  const ErrorCode failure = created.GetReportDefinition()->ConvertPageAreasToReportAreas();
  if (failure) close(made_);
  return failure;
}

void SubreportChoice::TakePlaced(const RDSubreportObject& object) {
  // From here on the placed subreport is handled like a created one. The object must have a
  // document, whose name is read below.
  source = SubreportSource::Created;
  made_.Set(object.GetSubreportDocument());
  name = made_.get()->GetReportName();
  onDemand = object.IsOnDemand();
  links_ = {{made_.get()}, {}};
  BuildLinkItemsFromSubreport(object, links_.items);
}

bool SubreportChoice::IsPlaced() const {
  // This is looked up each time and not remembered, so the answer changes as soon as an object in
  // the container shows the document.
  return made_.get() && FindSubreportObjectForDocument(*container.GetReportDefinition(), *made_.get());
}

void SubreportChoice::Discard() {
  close(opened_);
  if (!IsPlaced()) close(made_);
}

void SubreportChoice::Finish() {
  // The name may have changed since TakeCreated set it.
  if (source == SubreportSource::Created && made_.get() && !IsPlaced()) made_.get()->SetReportName(name);
  close(source == SubreportSource::Created ? opened_ : made_);
}

void SubreportChoice::NamePlaced() {
  if (IsPlaced() && !name.empty()) made_.get()->SetReportName(name);
}

// ---- The links

void SubreportChoice::ForgetOtherLinks() {
  // The whole list is compared, so links that were edited for several subreports together would be
  // dropped too.
  if (links_.subreports != std::vector{GetSubreportDocument()}) links_ = {};
}

EditedSubreportLinks& SubreportChoice::GetLinks() {
  ForgetOtherLinks();
  if (GetSubreportDocument()) links_.subreports = {GetSubreportDocument()};
  return links_;
}

std::unique_ptr<QMCommand> SubreportChoice::TakeLinksCommand(RDSubreportObject& object) {
  ForgetOtherLinks();
  RDSubreportObject* const objects[] = {&object};
  // The exchange leaves links_ without items, so the same links are not handed out twice.
  return MakeSubreportLinksCommand(container, objects, std::exchange(links_.items, {}));
}

}  // namespace vr
