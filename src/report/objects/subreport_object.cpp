//   163 { 158, number, has links, on demand, two caption formulas }   parts   font   [links]   164
#include "report/objects/subreport_object.h"

#include "framework/app/message.h"
#include "framework/draw/draw_context.h"
#include "model/library.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/fields/print_state.h"
#include "report/formats/font_colour.h"
#include "report/objects/object_format.h"
#include "report/objects/object_records.h"
#include "report/objects/subreport_links.h"
#include "report/sources/record_reader.h"
#include "report/sources/subreport_source.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kNewestArchiveVersion = 1537;  // All above kArchiveVersion have the same fields.

// Stops at the first object for which `visit` answers true.
template <class Visit>
bool anyObjectOf(RDReportDefinition* report, Visit visit) {
  // A null report counts as one without objects, so the callers below can pass on
  // GetSubreportDefinition() even where the object finds no subreport.
  if (!report) return false;
  for (RDSection* section : report->GetSections())
    for (auto& object : section->GetObjects())
      if (visit(*object)) return true;
  return false;
}

}  // namespace

const ObjectKind kSubreportObjectKind{
    .kind = 5,
    .kindClass = 2,
    .exportKind = 42,
    .recordTag = 163,
    .endTag = 164,
    .lengthSize = 1,
    .name = textId::subreportObject,
    .coclass = &typeSubreportObject,
    .traits = ObjectTrait::Subreport,
    .make = makeObject<RDSubreportObject>,
};

// For objects that are about to be loaded. The object is in no list until LoadParts or SerializeEx
// calls enterList. The default look is made here because DrawContent, GetUsedFields and SaveParts
// use look_ without asking whether it is null.
RDSubreportObject::RDSubreportObject() : look_(std::make_unique<RDFontColour>()) {}

RDSubreportObject::RDSubreportObject(RDSection* section, LogicalFont* font, Color colour,
                                     uint32_t subreportNumber)
    : RDReportObject(section), look_(std::make_unique<RDFontColour>(font, colour)), number_(subreportNumber) {
  SetCanGrow(true);
  designFormat().edit().horAlignment = vrLeftAlign;
  enterList(GetReportDefinition());
  if (section) MakeDefaultName();
}

RDSubreportObject::~RDSubreportObject() {
  // The links refer to fields of the subreport, so they go while that report is still open.
  links_ = nullptr;
  if (!listedIn_) return;
  // Leaving the list does not clear listedIn_, so GetSubreportDocument can still look the
  // subreport up by its number on the next line. An object that never entered a list has returned
  // before this and closes nothing.
  listedIn_->RemoveSubreportObject(*this);
  if (RDReportDocument* subreport = GetSubreportDocument())
    listedIn_->GetDocument()->CloseSubdocument(*subreport);
}

// Remembers the report as well as entering its list: the destructor leaves that same list, and
// GetSubreportDocument searches that report's document. With null the object stays unlisted and
// finds no subreport.
void RDSubreportObject::enterList(RDReportDefinition* report) {
  listedIn_ = report;
  if (report) report->AddSubreportObject(*this);
}

// ---- The subreport

RDReportDocument* RDSubreportObject::GetSubreportDocument() const {
  // The subreport is looked up anew on each call and no pointer to it is kept. After it has been
  // closed, callers therefore get null instead of a dangling pointer.
  RDReportDocument* parent = listedIn_ ? listedIn_->GetDocument() : nullptr;
  return parent ? parent->FindSubreportById(number_) : nullptr;
}

RDReportDefinition* RDSubreportObject::GetSubreportDefinition() const {
  RDReportDocument* subreport = GetSubreportDocument();
  return subreport ? subreport->GetReportDefinition() : nullptr;
}

std::string RDSubreportObject::reportName() const {
  RDReportDocument* subreport = GetSubreportDocument();
  return subreport ? subreport->GetReportName() : std::string();
}

// Goes down through nested subreports: a subreport object inside the subreport answers with this
// same method for its own. The first object that says yes ends the search.
bool RDSubreportObject::HasDeferredContentDeep() const {
  return anyObjectOf(GetSubreportDefinition(), [](RDReportObject& o) { return o.HasDeferredContentDeep(); });
}

void RDSubreportObject::InvalidateLayout() {
  anyObjectOf(GetSubreportDefinition(), [](RDReportObject& o) {
    o.InvalidateLayout();
    // False keeps anyObjectOf going. With true, only the first object of the subreport would be
    // reached.
    return false;
  });
}

void RDSubreportObject::OnDefaultFormatsChanged() {
  anyObjectOf(GetSubreportDefinition(), [](RDReportObject& o) {
    o.OnDefaultFormatsChanged();
    return false;
  });
}

ErrorCode RDSubreportObject::RefreshData(const InstanceRun& run, DSRecordReader& reader, bool& ready) {
  return PrepareSubreportSource(*this, run, reader, ready);
}

bool RDSubreportObject::ReleaseExternalData() {
  RDReportDocument* subreport = GetSubreportDocument();
  // Without a subreport there is nothing to release, which counts as success.
  if (!subreport) return true;
  const bool closed = subreport->CloseAllViews();
  // Some views may have closed even where one has refused, so hosts hear of it in any case.
  ReportNotice notice(*subreport);
  subreport->GetMainReport().UpdateAllViews(nullptr, ChangeReport, &notice);
  if (!closed) return false;
  // Reached only when all views have closed, so a refusal leaves the links in place. They go
  // before DestroySubdocument because they refer to the subreport's fields.
  links_ = nullptr;
  subreport = GetSubreportDocument();  // a host may have closed it on the notice
  return !subreport || listedIn_->GetDocument()->DestroySubdocument(*subreport);
}

// ---- Links

void RDSubreportObject::SetPromptingVarLinks(std::unique_ptr<RDSubreportPromptingVarLinkObject> links) {
  // The object takes over the list and frees the one before, so pointers obtained earlier from
  // GetPromptingVarLinks or its links are then invalid. Null takes the links away.
  links_ = std::move(links);
}

// Links that have no main report field are passed over, so `holds` gets a real field each time. No
// list, or an empty one, answers false.
bool RDSubreportObject::anyLink(bool (*holds)(RDFieldDefinition&)) const {
  return links_ && std::ranges::any_of(links_->GetLinks(), [&](auto& link) {
           return link->GetMainReportField() && holds(*link->GetMainReportField());
         });
}

bool RDSubreportObject::HasLinkedParameters() const {
  // Each link with a main report field satisfies this test, so the answer is false only if there
  // is no such link. A list of nothing but incomplete links counts as unlinked.
  return anyLink([](RDFieldDefinition&) { return true; });
}

// Suppose one link takes a parameter and another a database field. At the end of the parent's data
// the answer is true because of the second link. With the first link alone it is false, as a
// parameter has its value without a record.
bool RDSubreportObject::LacksRecord(const DSRecordReader& parent) const {
  return parent.IsEndOfData() &&
         anyLink([](RDFieldDefinition& field) { return !field.IsPromptingVarField(); });
}

// A link to a field that depends on pages puts the object in the page area wherever it stands,
// since its parameter cannot be fed before that value is known.
bool RDSubreportObject::IsInPageArea() const {
  return RDReportObject::IsInPageArea() || anyLink(dependsOnPages);
}

void RDSubreportObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  RDReportObject::GetUsedFields(fields, walk);
  look_->GetUsedFields(fields, walk);
  // Only the main report's side of a link is collected. The parameter and the compared field
  // belong to the subreport.
  if (links_)
    for (auto& link : links_->GetLinks())
      if (RDFieldDefinition* field = link->GetMainReportField()) field->EnumerateFields(fields, walk);
  onDemandCaption_.EnumerateFields(fields, walk);
  previewTabCaption_.EnumerateFields(fields, walk);
}

// ---- The look

void RDSubreportObject::SetOnDemand(bool onDemand) {
  onDemand_ = onDemand;
  SetToolTipText({});  // GetToolTipText makes another one, which says whether it is on demand.
}

RDFormulaFieldDefinition* RDSubreportObject::GetOnDemandCaptionFormula() const {
  return onDemandCaption_.get();
}
RDFormulaFieldDefinition* RDSubreportObject::GetPreviewTabCaptionFormula() const {
  return previewTabCaption_.get();
}
void RDSubreportObject::SetOnDemandCaptionFormula(RDFormulaFieldDefinition* formula) {
  onDemandCaption_.Set(formula);
}
void RDSubreportObject::SetPreviewTabCaptionFormula(RDFormulaFieldDefinition* formula) {
  previewTabCaption_.Set(formula);
}

const RDFontColour* RDSubreportObject::GetFontColour() const {
  return look_.get();
}

void RDSubreportObject::SetFontColour(const RDFontColour& look) {
  // GetFontColour hands out this very object, so a caller may pass it back. Otherwise the look is
  // copied into the existing one, and pointers from GetFontColour stay valid.
  if (&look != look_.get()) *look_ = look;
}

// A text that was set wins. The other one is put together on each call and not kept, so it follows
// a change of the subreport's name.
std::string RDSubreportObject::GetToolTipText() {
  std::string text = RDReportObject::GetToolTipText();
  if (!text.empty()) return text;
  return resourceText(onDemand_ ? textId::onDemandSubreport : textId::subreportToolTip) + ":" + reportName();
}

bool RDSubreportObject::DrawContent(QMDrawContext& context, Point offset, std::optional<Color> text) {
  // Gives up before the context's colours are touched if there is no font or it cannot be
  // selected.
  if (!look_->GetFont() || !context.SelectFont(look_->GetFont())) return false;
  const int32_t alignment = (*GetObjectFormat())->horAlignment;
  // The name is a single line, so justified is drawn like left. Whatever is neither of these nor
  // right is centred.
  const uint32_t place = alignment == vrLeftAlign || alignment == vrJustified ? DT_LEFT
                         : alignment == vrRightAlign                          ? DT_RIGHT
                                                                              : DT_CENTER;
  Rect box = GetContentRect().moved(offset);
  CDC& dc = *context.GetDC();
  // A colour given by the caller goes before the object's own. The previous one is put back after
  // drawing, because others draw with the same context.
  const Color before = dc.SetTextColor(text.value_or(look_->GetColour()));
  dc.SetBkOpaque(false);
  context.DrawText(reportName(), box, place | DT_SINGLELINE);
  dc.SetTextColor(before);
  return true;
}

// ---- Stored forms

ErrorCode RDSubreportObject::WriteBounds(QMTSLVStream& stream) {
  return writeBoundsRecord(stream, [&] {
    if (auto e = stream.WriteStringInCharset(reportName())) return e;
    if (auto e = stream.WriteByte(0)) return e;  // It means nothing (see writeBoundsRecord).
    return stream.WriteStringInCharset(GetName());
  });
}

ErrorCode RDSubreportObject::SaveFields(QMTSLVStream& stream) {
  if (auto e = RDReportObject::SaveFields(stream)) return e;
  // LoadFromStream reads these values in the same order, so a change here needs the same change
  // there.
  if (auto e = stream.WriteDWord(number_)) return e;
  // Announces the links that SaveParts writes later. An empty list is announced too, and SaveParts
  // then writes it, so the two stay in step.
  if (auto e = stream.WriteShort(links_ != nullptr)) return e;
  if (auto e = stream.WriteShort(onDemand_)) return e;
  if (auto e = onDemandCaption_.Save(stream)) return e;
  return previewTabCaption_.Save(stream);
}

ErrorCode RDSubreportObject::SaveParts(QMTSLVStream& stream) {
  if (auto e = RDReportObject::SaveParts(stream)) return e;
  if (auto e = look_->SaveTSLV(stream)) return e;
  return links_ ? links_->SaveTSLV(stream) : 0;
}

void RDSubreportObject::nameCaptionFormulas() {
  // Formulas that already have a name of their own keep it. Both loading paths call this once the
  // captions have been read.
  for (auto [formula, name] : {std::pair(onDemandCaption_.get(), textId::onDemandSubreport),
                               std::pair(previewTabCaption_.get(), textId::previewTabCaption)})
    if (formula && formula->GetName() == kUnnamedFormula) formula->SetName(resourceText(name));
}

ErrorCode RDSubreportObject::LoadFromStream(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  bool linksFollow = false;
  if (auto e = RDReportObject::LoadFromStream(stream)) return e;
  if (auto e = stream.ReadDWord(number_)) return e;
  if (auto e = TransferValue(sink, linksFollow, As::Short)) return e;
  if (auto e = TransferValue(sink, onDemand_, As::Short)) return e;
  if (auto e = onDemandCaption_.Load(stream)) return e;
  if (auto e = previewTabCaption_.Load(stream)) return e;
  nameCaptionFormulas();
  // An empty list tells LoadParts that the links follow.
  if (linksFollow) links_ = std::make_unique<RDSubreportPromptingVarLinkObject>();
  return 0;
}

ErrorCode RDSubreportObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDReportObject::LoadParts(stream, section)) return e;
  if (auto e = look_->ReadTSLV(stream)) return e;
  // Here links_ is only the mark that LoadFromStream has set. If it is null, no link record is in
  // the stream and none may be read.
  if (links_)
    if (auto e = RDSubreportPromptingVarLinkObject::Load(stream, links_)) return e;
  // Comes last, so an object whose parts failed to load is in no list, and its destructor closes
  // no subdocument.
  enterList(definitionOf(stream));
  return 0;
}

ErrorCode RDSubreportObject::SerializeEx(QMArchive& archive) {
  uint16_t version = 0;
  std::unique_ptr<RDFontColour> look;
  if (auto e = RDReportObject::SerializeEx(archive)) return e;
  if (auto e = archive.ReadWord(version)) return e;
  // The version decides which fields follow, so one outside the range is refused before any of
  // them is read.
  if (version < kArchiveVersion || version > kNewestArchiveVersion)
    return QMSetError(error::unsupportedVersion);
  if (auto e = archive.ReadDWord(number_)) return e;
  if (auto e = RDFontColour::ReadFromArchive(archive, look)) return e;
  // An archive without a look leaves the one from the constructor, so look_ does not become null.
  if (look) look_ = std::move(look);
  if (auto e = archive.ReadObject(links_)) return e;
  // Archives of exactly kArchiveVersion end after the links. A new object read from one is not on
  // demand and has no caption formulas.
  if (version > kArchiveVersion) {
    FieldSink sink(archive);
    if (auto e = TransferValue(sink, onDemand_, As::Short)) return e;
    if (auto e = readArchivedFormula(archive, onDemandCaption_)) return e;
    if (auto e = readArchivedFormula(archive, previewTabCaption_)) return e;
    nameCaptionFormulas();
  }
  // Without a section the object stays unlisted and finds no subreport, whatever number it has
  // read.
  if (GetSection()) enterList(definitionOf(archive));
  return 0;
}

}  // namespace vr
