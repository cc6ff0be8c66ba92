// A report definition in the stream "Contents". Its database definition has a stream of its own.
//
//   102 { kinds, margins, which of the following are there, options, counts, XML tag }
//   [printer]   [cubes]   fields   108   [record selection]   [group selection]   [two formulas that are
//   dropped] record sorts   group sorts   pairs   [ruler]   bursting fields   alerts   103
//
// Older reports hold it as an archived object of version 1280 to 1283, which is only read.
#include "database/access/opened_database.h"
#include "database/access/text_lengths.h"
#include "database/definition/handle_services.h"
#include "framework/app/message.h"
#include "framework/draw/font_manager.h"
#include "framework/options/options_store.h"
#include "framework/print/printer.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/bands/rulers.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/definition/stored_design.h"
#include "report/document/report_document.h"
#include "report/fields/bursting_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/formats/field_format.h"
#include "report/needs/grids.h"
#include "report/needs/olap.h"
#include "report/objects/object_records.h"
#include "report/objects/report_object.h"
#include "report/text/measuring_context.h"
#include "text_ids.h"

namespace vr {
namespace {

// Carries a report definition to and from its stored forms: it writes and reads the current
// records, and only reads the older archive. Save puts a head first whose flags and counts tell
// Read which parts follow and how many, so both must go through the parts in the same order.
// ReadArchive goes through a fixed sequence in which the version decides about the later parts.
// Both readers load the database definition before the fields, and the fields before the
// selections, sorts and areas; settleAreas then checks and updates the design, and finish
// completes it. A report read through LoadTSLV or ReadArchived stands in its document while it is
// filled, and is taken out again if anything fails.
constexpr uint16_t kDefinitionTag = 102, kEndTag = 103;
// From 1281 on the archive holds the order of the cross-tabs, and from 1282 on also the cubes and
// the order of the OLAP grids. 1283 is accepted and read just like 1282.
constexpr uint16_t kArchivedWithCrossTabs = 1281, kArchivedWithOlap = 1282, kNewestArchived = 1283;

// The settings are the base class, so one table of steps covers them together with the flags and
// counts, and Read can assign the head to the report's settings as it is. The flags for optional
// parts and the counts serve only the reading and are not kept in the report.
struct Head : ReportSettings {
  // Must stay the first member: makeHead fills the base and the margins by their position.
  PageMargins margins;
  bool hasCubes = false, hasPrinter = false, hasRecordSelection = false, hasGroupSelection = false;
  bool hasFirstDroppedFormula = false, hasSecondDroppedFormula = false, hasRuler = false;
  bool groupOnServer = false, suppressIfNoRecords = false, showAllHeaders = false;
  size_t recordSorts = 0, groupSorts = 0, pairs = 0, burstingFields = 0, alerts = 0;
  RDXmlTag xmlTag;
};

ErrorCode transferMargins(FieldSink& sink, Head& head) {
  return sink.IsStoring() ? head.margins.Write(*sink.Records()) : head.margins.Read(*sink.Records());
}

ErrorCode transferXmlTag(FieldSink& sink, Head& head) {
  return sink.IsStoring() ? head.xmlTag.SaveToStream(*sink.Records()) : head.xmlTag.LoadTags(*sink.Records());
}

// The count is a template argument because a step takes no other data. It passes through a local
// variable in both directions, so storing only assigns the member its own value again.
template <size_t Head::*Count>
ErrorCode transferCount(FieldSink& sink, Head& head) {
  auto count = int64_t(head.*Count);
  if (auto e = sink.Count(As::Word, count)) return e;
  head.*Count = size_t(count);
  return 0;
}

// Each `group` came with a later version: the record of an older one ends before it. What a constant stands
// for is always written so, and readers skip it.
constexpr Step<Head> kHeadSteps[] = {
    field<&Head::kind>(As::Compact),
    field<&Head::dataKind>(As::Compact),
    field<&Head::formatStyle>(As::Compact),
    call<transferMargins>(),
    field<&Head::hasCubes>(As::Short),
    field<&Head::hasPrinter>(As::Short),
    field<&Head::hasRecordSelection>(As::Short),
    field<&Head::hasGroupSelection>(As::Short),
    field<&Head::hasFirstDroppedFormula>(As::Short),
    field<&Head::hasSecondDroppedFormula>(As::Short),
    field<&Head::hasRuler>(As::Short),
    field<&Head::groupOnServer>(As::Short),
    field<&Head::storedOption>(As::Short),
    call<transferCount<&Head::recordSorts>>(),
    call<transferCount<&Head::groupSorts>>(),
    call<transferCount<&Head::pairs>>(),
    constant<0>(As::Word),  // the fields of a report by the script method, which is refused
    field<&Head::suppressIfNoRecords>(As::Short, {.group = 1}),
    field<&Head::showAllHeaders>(As::Short, {.group = 2}),
    call<transferCount<&Head::burstingFields>>({.group = 3}),
    constant<1>(As::Short, {.group = 4}),
    field<&Head::olderTextLayout>(As::Short, {.group = 5}),
    field<&Head::fontSizePercent>(As::Long, {.group = 5}),
    field<&Head::alwaysSortLocally>(As::Short, {.group = 6}),
    call<transferCount<&Head::alerts>>({.group = 7}),
    field<&Head::displayAlertsOnRefresh>(As::Short, {.group = 8}),
    constant<1>(As::Word, {.group = 9}),
    field<&Head::xmlNamesFromObjects>(As::Short, {.group = 10}),
    field<&Head::xmlOption>(As::Short, {.group = 10}),
    call<transferXmlTag>({.group = 10}),
    field<&Head::xmlValue>(As::Compact, {.group = 11}),
    field<&Head::xmlText>(As::Text, {.group = 11}),
};
// Save and Read share this form, so a step added to the table changes both at once. A later step
// needs a new group at the end, or older records would be read with their values shifted.
constexpr RecordForm<Head> kHeadForm{kDefinitionTag, kRecordVersion, 4, kHeadSteps};

// The archive holds only these three settings here, and as Short, where the head has them as
// Compact. All others keep what they had before the transfer.
constexpr Step<ReportSettings> kArchivedSettings[] = {
    field<&ReportSettings::kind>(As::Short),
    field<&ReportSettings::dataKind>(As::Short),
    field<&ReportSettings::formatStyle>(As::Short),
};

// Writes no count of its own. The reader relies on the one in the head, so a list must not change
// between makeHead and this call.
template <class List>
ErrorCode saveAll(const List& list, QMTSLVStream& stream) {
  for (auto& item : list)
    if (auto e = item->SaveTSLV(stream)) return e;
  return 0;
}

// An archived object that its own parts refer to while they are read, so that it must stand in its place
// already.
ErrorCode readArchivedInto(QMArchive& archive, QMObject& object) {
  // The stored class must be exactly that of the object: typeid looks at the object's real type,
  // and a derived class is refused too.
  const ArchivedClass* row = nullptr;
  if (auto e = archive.ReadClass(row)) return e;
  if (*row->type != typeid(object)) return QMSetError(error::notSupported);
  archive.MapObject(&object);
  return object.SerializeEx(archive);
}

// Reads a list of references to objects that stand earlier in the archive.
template <class T>
ErrorCode readReferences(QMArchive& archive, std::vector<T*>& list) {
  FieldSink sink(archive);
  return TransferList(sink, list, As::Long, [&](T*& item) { return archive.ReadObjectReference(item); });
}

// The grids have entered their list by themselves; the archive says in which order they stood.
ErrorCode readGridOrder(QMArchive& archive, std::vector<RDReportObject*>& grids) {
  // Serves only as the measure for sorting. An object that is named here but is not in `grids` is
  // not added.
  std::vector<RDReportObject*> stored;
  if (auto e = readReferences(archive, stored)) return e;
  // The key is the place in `stored`. A grid that is not found there gets the end position and so
  // goes last, and among such grids the old order stays. With grids A, B, C and stored C, A the
  // result is C, A, B.
  std::ranges::stable_sort(grids, {}, [&](RDReportObject* grid) { return std::ranges::find(stored, grid); });
  return 0;
}

// The document has a new definition while `read` fills it, and none after a failure.
template <class F>
ErrorCode readNewDefinition(RDReportDocument& document, F&& read) {
  // The definition enters the document before `read` runs, since its parts reach the document
  // while they load, as loadDatabase does.
  const ErrorCode e = guarded([&] {
    document.SetReportDefinition(std::make_unique<RDReportDefinition>(&document));
    return read(*document.GetReportDefinition());
  });
  if (!e) return 0;
  // The error is put aside before the half-read definition goes and set again afterwards, so that
  // nothing that happens meanwhile can replace the cause that the caller sees.
  const QMErrorInfoPtr failure = QMMakeCurrentError(e);
  document.SetReportDefinition(nullptr);
  return QMSetCurrentError(failure);
}

// The stream outlives a report that cannot be read, and must not hold its fonts then.
class KnownRecordsScope {
 public:
  explicit KnownRecordsScope(QMTSLVStream& stream) : stream_(stream) {}
  // A copy would make the stream forget its records as soon as the first of the two ends.
  KnownRecordsScope(const KnownRecordsScope&) = delete;
  // Runs after success as well as after a failure.
  ~KnownRecordsScope() { stream_.ForgetKnownRecords(); }

 private:
  QMTSLVStream& stream_;
};

}  // namespace

// Made for a single call and holds nothing but references. The field manager is bound when this is
// constructed, so the report must have one already and must keep the same one until the call ends.
class DefinitionRecords {
 public:
  explicit DefinitionRecords(RDReportDefinition& report) : report_(report), fields_(*report.fields_) {}
  ErrorCode Save(QMTSLVStream&);
  ErrorCode Read(QMTSLVStream&);
  ErrorCode ReadArchive(QMArchive&);

 private:
  Head makeHead() const;
  ErrorCode readSelections(QMTSLVStream&, const Head&);
  ErrorCode readLists(QMTSLVStream&, const Head&);
  ErrorCode readArchivedPage(QMArchive&);
  ErrorCode readArchivedSelections(QMArchive&);
  ErrorCode readArchivedLists(QMArchive&, uint16_t version);

  ErrorCode loadDatabase();
  void takeOlderTextLayout();
  ErrorCode takeSelection(RDFormulaFieldDefinition&, FLFormulaKind, uint32_t nameId);
  ErrorCode settleAreas();
  ErrorCode refuseScriptMethod();
  void finish();

  RDReportDefinition& report_;
  RDFieldManager& fields_;
};

// ---- Writing

Head DefinitionRecords::makeHead() const {
  // The record selection is left out here because only Save knows it. The flags of the two dropped
  // formulas stay false, so Save announces neither of them.
  Head head{report_.settings, report_.margins_};
  // Dimension fields can be there without any grid, and the cubes are written for them too.
  head.hasCubes = !report_.olapGrids_.empty() || !fields_.GetFields(FieldKind::OlapDimension).empty();
  head.hasPrinter = report_.printer_ != nullptr;
  head.hasGroupSelection = bool(report_.groupSelection_);
  head.hasRuler = report_.ruler_ != nullptr;
  head.groupOnServer = report_.groupOnServer_;
  head.suppressIfNoRecords = report_.suppressIfNoRecords_;
  head.showAllHeaders = report_.showAllHeaders_;
  head.recordSorts = size_t(report_.recordSorts_.GetSize());
  head.groupSorts = size_t(report_.groupSorts_.GetSize());
  head.pairs = size_t(report_.pairs_.GetSize());
  head.burstingFields = size_t(report_.burstingFields_.GetSize());
  head.alerts = report_.alerts_.size();
  head.xmlTag = report_.xmlTag_;
  return head;
}

ErrorCode DefinitionRecords::Save(QMTSLVStream& stream) {
  // The selection lives to the end, because references count the database fields that are in use.
  const RDReportDefinition::WholeSelection selection(report_);
  // Stays in force for everything written below, and ends before the selection does, as locals go
  // in reverse order.
  const RDFieldManager::Numbering numbering(fields_);
  Head head = makeHead();
  // The flag must come from the same selection that is written further down. If they differed, the
  // reader would take the next record for a formula, or a formula for the next record.
  head.hasRecordSelection = selection.get() != nullptr;
  FieldSink sink(stream, true);
  if (auto e = Transfer(sink, head, kHeadForm)) return e;
  // Goes to the document and not into `stream`, so Read finds nothing of it among the records.
  if (auto e = report_.database_->SaveToReport(*report_.document_)) return e;

  // The part may be null where `present` is false, as it is touched only when the flag is set. The
  // flags are those already written in the head, so the two cannot disagree.
  auto saveIf = [&](bool present, QMObject* part) {
    return present ? part->SaveTSLV(stream) : 0;
  };
  if (auto e = saveIf(head.hasPrinter, report_.printer_.get())) return e;
  if (auto e = saveIf(head.hasCubes, report_.cubes_.get())) return e;
  if (auto e = fields_.SaveTSLV(stream)) return e;
  // This is the record 108 in the list at the top. It has no flag, as it is always there.
  if (auto e = report_.settings.layout.SaveTSLV(stream)) return e;
  if (auto e = saveIf(head.hasRecordSelection, selection.get())) return e;
  if (auto e = saveIf(head.hasGroupSelection, report_.groupSelection_.get())) return e;
  if (auto e = saveAll(report_.recordSorts_, stream)) return e;
  if (auto e = saveAll(report_.groupSorts_, stream)) return e;
  if (auto e = saveAll(report_.pairs_, stream)) return e;
  if (auto e = saveIf(head.hasRuler, report_.ruler_.get())) return e;
  if (auto e = saveAll(report_.burstingFields_, stream)) return e;
  if (auto e = saveAll(report_.alerts_, stream)) return e;
  // If the counts or flags in the head do not match what was written, the reader is not at this
  // mark when it expects it.
  return writeEndMark(stream, kEndTag);
}

// ---- What both readers do

ErrorCode DefinitionRecords::loadDatabase() {
  // Both readers do this early, because the grouping on the server, the check for the script
  // method and finish ask the database definition. The comparison is the reverse of the stored
  // option: data that is case-sensitive switches the insensitive comparison off.
  report_.database_ = std::make_unique<DBDatabaseDefinition>(report_.document_);
  if (auto e = report_.database_->LoadFromReport(*report_.document_)) return e;
  report_.SetCaseInsensitiveCompare(!report_.database_->options().sqlDataCaseSensitive);
  return 0;
}

// Takes the layout from the user's options because the file does not tell it. With the option off,
// the settings stay as they are, the font size included. It must follow any assignment of the
// whole settings, which would undo it.
void DefinitionRecords::takeOlderTextLayout() {
  const SavedDataOptions& user = GetSavedDataOptions();
  if (!user.Use70TextCompatability) return;
  report_.settings.olderTextLayout = true;
  report_.settings.fontSizePercent = user.MultiplyFontSize;
}

// A stored selection may be of another kind, as when it was the supplementary one: then only its text counts.
ErrorCode DefinitionRecords::takeSelection(RDFormulaFieldDefinition& stored, FLFormulaKind kind,
                                           uint32_t nameId) {
  // With the right kind, the stored formula itself becomes the built-in one and so has to live on
  // with the report. With another kind, a new formula of the manager gets its text and syntax, and
  // the stored one is no longer needed.
  RDFormulaFieldDefinition* formula = &stored;
  if (stored.GetFormulaKind() != kind) {
    if (auto e = fields_.AddFormulaField({}, {kind}, formula)) return e;
    formula->SetFormulaTextAndSyntax(stored.GetFormulaText(), stored.GetSyntax());
  }
  // This covers the newly added formula too, which is created without a name.
  if (formula->GetName().empty()) formula->SetName(resourceText(nameId));
  report_.builtInFormula(kind)->Set(formula);
  return 0;
}

ErrorCode DefinitionRecords::settleAreas() {
  // Comes before anything walks through the areas, so a design that is refused is not touched
  // further.
  if (auto e = checkStoredDesign(report_)) return e;
  // The list is made from the area pairs, so all of them must have been read. The loop below and
  // finish both go through it.
  report_.BuildSectionList();
  for (RDSection* section : report_.sections_)
    for (int32_t i = 0; i < section->GetObjects().GetSize();) {
      // An update can take the object out of its section, and the next one then moves up to its
      // index. With A, a chart and C, the chart leaves index 1 and C is there in the next round;
      // counting on regardless would skip C. For the same reason the size is asked anew in each
      // round.
      RDReportObject* object = section->GetObjects()[i];
      if (auto e = object->UpdateAfterChange()) return e;
      if (section->IndexOfObject(object) == i) ++i;  // A chart leaves a page header.
    }
  return fields_.FinishLoadingFields();
}

// Asks the database definition, so neither reader calls it before loadDatabase. The user gets a
// message first, and the error then ends the reading.
ErrorCode DefinitionRecords::refuseScriptMethod() {
  if (!report_.database_->UsesScriptMethod()) return 0;
  QMMessageBoxIds(textId::plainErrorCaption, textId::essbaseScriptNotSupported, MB_OK | MB_ICONEXCLAMATION);
  return QMSetError(error::notSupported);
}

// Both readers call this last, when nothing can fail by an error code any more. It needs the
// section list from settleAreas and the loaded database.
void DefinitionRecords::finish() {
  fields_.RegisterDatabaseCallbacks();
  DBDefNameTablesForFormulas(report_.database_->GetOpenedDatabase());
  // The cast is to a reference and throws for an object that is no grid, so only grids may be in
  // this list.
  for (RDReportObject* grid : report_.olapGrids_) dynamic_cast<GridContents&>(*grid).CountLabels();
  for (RDSection* section : report_.sections_) {  // what has no name gets one by being asked
    section->GetArea()->GetName();
    section->GetName();
    section->AssignObjectNames();
  }
}

// ---- Reading records

ErrorCode DefinitionRecords::readSelections(QMTSLVStream& stream, const Head& head) {
  // The rows stand in the order of the records in the stream and must not be rearranged.
  const struct {
    bool present;
    FLFormulaKind kind;
    uint32_t nameId;  // 0: it is dropped
  } stored[] = {
      {head.hasRecordSelection, FLFormulaKind::RecordSelection, textId::recordSelectionFormulaName},
      {head.hasGroupSelection, FLFormulaKind::GroupSelection, textId::groupSelectionFormulaName},
      {head.hasFirstDroppedFormula, FLFormulaKind::RecordSearch, 0},
      {head.hasSecondDroppedFormula, FLFormulaKind::GroupSearch, 0},
  };
  for (auto [present, kind, nameId] : stored) {
    if (!present) continue;
    // A formula that is dropped is read all the same, for only then does the stream stand at the
    // next record.
    auto read = std::make_unique<RDFormulaFieldDefinition>(&fields_);
    if (auto e = read->ReadTSLV(stream)) return e;
    if (!nameId) continue;
    RDFormulaFieldDefinition& formula = *read;
    // The manager takes over a formula of the right kind before it becomes the built-in one;
    // otherwise it would be destroyed at the end of this round while still in use. One of another
    // kind is left to `read`, and goes after takeSelection has copied its text.
    if (formula.GetFormulaKind() == kind) fields_.AdoptUnlisted(std::move(read));
    if (auto e = takeSelection(formula, kind, nameId)) return e;
  }
  return report_.createBuiltInFormulas();
}

ErrorCode DefinitionRecords::readLists(QMTSLVStream& stream, const Head& head) {
  // The record sorts come first, as Save writes them.
  for (auto [count, list] : {std::pair(head.recordSorts, &report_.recordSorts_),
                             std::pair(head.groupSorts, &report_.groupSorts_)}) {
    for (size_t i = 0; i < count; ++i) {
      std::unique_ptr<RDSortField> sort;
      if (auto e = RDSortField::LoadTSLV(stream, sort)) return e;
      // The index is the present size, so each sort is put at the end and the stored order is
      // kept.
      report_.setSortField(*list, list->GetSize(), std::move(sort));
    }
  }
  for (size_t i = 0; i < head.pairs; ++i) {
    std::unique_ptr<RDAreaPair> pair;
    if (auto e = RDAreaPair::CreateFromStream(stream, pair)) return e;
    report_.pairs_.Add(std::move(pair));
  }
  // Waits for the last pair, since the section list is built from all of them.
  if (auto e = settleAreas()) return e;
  if (head.hasRuler) {
    report_.ruler_ = std::make_unique<RDHorizontalRulerDefinition>(&report_);
    if (auto e = report_.ruler_->ReadTSLV(stream)) return e;
    // The ruler is already in the report when it is checked. If it is refused, it goes with the
    // whole definition where readNewDefinition called.
    if (auto e = checkStoredRuler(report_.ruler_.get())) return e;
  }
  if (auto e = refuseScriptMethod()) return e;
  for (size_t i = 0; i < head.burstingFields; ++i) {
    std::unique_ptr<RDBurstingField> field;
    if (auto e = RDBurstingField::LoadTSLV(stream, field)) return e;
    report_.AddBurstingField(std::move(field));
  }
  for (size_t i = 0; i < head.alerts; ++i) {
    Ref<RDReportAlert> alert;
    if (auto e = RDReportAlert::Load(stream, report_, alert)) return e;
    report_.AddReportAlert(std::move(alert));
  }
  return 0;
}

ErrorCode DefinitionRecords::Read(QMTSLVStream& stream) {
  // Marks a font size that the record did not contain. A record that ends before group 5 leaves
  // this value untouched, so the text layout counts as not told and the default size is put in. A
  // record with 100 there keeps the 100, and its own layout option counts.
  constexpr int32_t kNotStored = INT32_MIN;
  Head head;
  head.fontSizePercent = kNotStored;
  FieldSink sink(stream, false);
  if (auto e = Transfer(sink, head, kHeadForm)) return e;
  const bool tellsTextLayout = head.fontSizePercent != kNotStored;
  if (!tellsTextLayout) head.fontSizePercent = ReportSettings().fontSizePercent;
  // Only the part that is ReportSettings is copied; what else the report needs follows singly.
  // This must come before the layout is read into the settings further down, or it would overwrite
  // it.
  report_.settings = head;
  report_.margins_ = head.margins;
  report_.suppressIfNoRecords_ = head.suppressIfNoRecords;
  report_.showAllHeaders_ = head.showAllHeaders;
  report_.xmlTag_ = std::move(head.xmlTag);
  // What was saved in the older format by a later version tells how its texts are.
  if (report_.document_->fileVersion.major < kCurrentFileVersion.major && !tellsTextLayout)
    takeOlderTextLayout();

  // The line that decides about grouping on the server asks the options loaded here.
  if (auto e = loadDatabase()) return e;
  // SetPerformGroupingOnServer would also end the conversion of nulls. But that option is stored by itself,
  // and may have been switched on again after the grouping.
  report_.groupOnServer_ = head.groupOnServer && report_.database_->options().useIndexForSpeed;
  // Stays null if the record has no printer, and is handed on in either case.
  std::unique_ptr<Printer> printer;
  if (head.hasPrinter)
    if (auto e = LoadPrinterFromStream(stream, printer)) return e;
  report_.createPageResources(std::move(printer));
  if (head.hasCubes)
    if (auto e = report_.cubes_->ReadTSLV(stream)) return e;

  // Selections, sorts and the objects in the areas refer to fields, so these are read first.
  if (auto e = fields_.ReadTSLV(stream)) return e;
  if (auto e = fields_.CreateSpecialVarFields()) return e;
  if (auto e = report_.settings.layout.ReadTSLV(stream)) return e;
  if (auto e = readSelections(stream, head)) return e;
  if (auto e = readLists(stream, head)) return e;
  // Waits until selections, areas, ruler and alerts have all been read.
  for (auto& pair : report_.pairs_)
    if (auto e = pair->RefreshObjects()) return e;
  // Checked before finish, so that the database callbacks are registered only for a report that
  // was read to its end.
  if (auto e = readEndMark(stream, kEndTag)) return e;
  finish();
  return 0;
}

// ---- Reading the archive. It may name any of its objects again, so those that are not needed stay alive.

ErrorCode DefinitionRecords::readArchivedPage(QMArchive& archive) {
  // The three are read for every report, even where they are not used, because the archive goes on
  // behind them.
  if (auto e = ReadPrinterObject(archive, report_.printer_)) return e;
  if (auto e = archive.ReadObject(report_.fonts_)) return e;
  if (auto e = archive.ReadObject(report_.measuring_)) return e;
  if (!report_.isMainReport()) {
    // A report that is not the main one keeps none of its own: the objects move to the list that
    // holds them for the archive, and the members are left empty.
    report_.archivedObjects_.Add(std::move(report_.printer_));
    report_.archivedObjects_.Add(std::move(report_.fonts_));
    report_.archivedObjects_.Add(std::move(report_.measuring_));
    return 0;
  }
  // The archive may hold null for any of the three, and the main report then gets a new one.
  if (!report_.printer_) report_.printer_ = CreateDefaultPrinter();
  if (!report_.fonts_) report_.fonts_ = std::make_unique<FontManager>();
  // The fonts may have been stored with another printer than the one that is used now, or with
  // none if the printer was just created. The printer must therefore be settled first.
  if (report_.fonts_->GetPrinter() != report_.printer_.get())
    report_.fonts_->SetPrinter(report_.printer_.get());
  if (!report_.measuring_) report_.measuring_ = std::make_unique<RDPaigeManager>(&report_);
  return 0;
}

ErrorCode DefinitionRecords::readArchivedSelections(QMArchive& archive) {
  // All four are read to move the archive on, though only the first two are used.
  std::array<RDFieldDefinition*, 4> stored{};  // the last two are dropped
  for (RDFieldDefinition*& field : stored)
    if (auto e = RDFieldDefinition::ReadArchived(archive, field)) return e;
  // The cast gives null both for a missing selection and for a field that is no formula, and
  // either is passed over without an error.
  if (auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(stored[0]))
    if (auto e = takeSelection(*formula, FLFormulaKind::RecordSelection, textId::recordSelectionFormulaName))
      return e;
  if (auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(stored[1]))
    if (auto e = takeSelection(*formula, FLFormulaKind::GroupSelection, textId::groupSelectionFormulaName))
      return e;
  return report_.createBuiltInFormulas();
}

ErrorCode DefinitionRecords::readArchivedLists(QMArchive& archive, uint16_t version) {
  // A list with holes is refused. They go all the same, since the definition's destructor expects none.
  auto readOwned = [&](auto& list) {
    // The error is not returned at once, because a list that was read only in part can have holes
    // too.
    const ErrorCode e = SerializeObjects(archive, list);
    // Must be noted before the holes are deleted, as none can be found afterwards.
    const bool holes = list.Find(nullptr) != kNotFound;
    while (list.Find(nullptr) != kNotFound) list.DeleteAt(list.Find(nullptr));
    // An error from reading goes first. A list that was read without one but had holes gives
    // notSupported, and one without holes gives 0.
    return e || !holes ? e : QMSetError(error::notSupported);
  };
  for (QMOwnerArray<RDSortField>* sorts : {&report_.recordSorts_, &report_.groupSorts_}) {
    if (auto e = readOwned(*sorts)) return e;
    // Follows readOwned, after which no entry is null.
    for (auto& sort : *sorts) sort->AddDependent(&report_);
  }
  if (auto e = readOwned(report_.pairs_)) return e;
  if (auto e = archive.ReadObject(report_.ruler_)) return e;
  if (auto e = checkStoredRuler(report_.ruler_.get())) return e;
  std::vector<RDSection*> sections;  // their order follows from the pairs
  if (auto e = readReferences(archive, sections)) return e;

  QMOwnerArray<CObject> others;
  // The error waits until all objects that were read have moved to the report. Even after a
  // failure they must not die with this local list, since the archive still knows them.
  const ErrorCode failed = SerializeObjects(archive, others);
  while (!others.IsEmpty()) report_.archivedObjects_.Add(others.RemoveAt(others.GetSize() - 1));
  if (failed) return failed;

  // An archive of version 1280 ends before both lists, and one of 1281 has only the first. The
  // grids themselves came with the areas, so this can only follow the pairs.
  if (version >= kArchivedWithCrossTabs)
    if (auto e = readGridOrder(archive, report_.crossTabs_)) return e;
  return version >= kArchivedWithOlap ? readGridOrder(archive, report_.olapGrids_) : 0;
}

ErrorCode DefinitionRecords::ReadArchive(QMArchive& archive) {
  uint16_t version;
  if (auto e = archive.ReadVersion(
          {kArchiveVersion, kArchivedWithCrossTabs, kArchivedWithOlap, kNewestArchived}, &version))
    return e;
  if (auto e = loadDatabase()) return e;
  DBWidenTextColumns(report_.database_->GetOpenedDatabase().Connection());
  if (auto e = refuseScriptMethod()) return e;
  // Unlike in Read, no condition is needed: the archive never tells the layout. The settings read
  // next do not include it, so they leave it alone.
  takeOlderTextLayout();
  FieldSink sink(archive);
  if (auto e = TransferFields(sink, report_.settings, kArchivedSettings)) return e;
  if (auto e = report_.settings.layout.ReadArchived(archive)) return e;
  if (auto e = readArchivedPage(archive)) return e;
  if (version >= kArchivedWithOlap)
    if (auto e = report_.cubes_->LoadFromArchive(archive)) return e;
  // The existing manager is filled in place. A new one would leave the reference that this object
  // holds pointing at the old.
  if (auto e = readArchivedInto(archive, fields_)) return e;
  if (auto e = fields_.CreateSpecialVarFields()) return e;
  if (auto e = readArchivedSelections(archive)) return e;
  if (auto e = report_.margins_.SerializeEx(archive)) return e;
  if (auto e = readArchivedLists(archive, version)) return e;
  if (auto e = settleAreas()) return e;
  finish();
  return 0;
}

// ---- The definition's side

ErrorCode RDReportDefinition::SaveTSLV(QMTSLVStream& stream) {
  return DefinitionRecords(*this).Save(stream);
}

ErrorCode RDReportDefinition::ReadTSLV(QMTSLVStream& stream) {
  return DefinitionRecords(*this).Read(stream);
}

ErrorCode RDReportDefinition::LoadTSLV(RDReportDocument& document, QMTSLVStream& stream) {
  return readNewDefinition(document, [&](RDReportDefinition& report) {
    // Ends with the lambda, so the stream lets go of what it remembers before readNewDefinition
    // removes a definition that failed.
    const KnownRecordsScope known(stream);
    return report.ReadTSLV(stream);
  });
}

// Only reads. It is called from readArchivedInto, when the archive already knows the object.
ErrorCode RDReportDefinition::SerializeEx(QMArchive& archive) {
  // A second one within an archive would fill the first one's place.
  if (archive.IsStoring() || definitionOf(archive) != this) return QMSetError(error::notSupported);
  return DefinitionRecords(*this).ReadArchive(archive);
}

ErrorCode RDReportDefinition::ReadArchived(RDReportDocument& document, QMArchive& archive) {
  // The archive names its classes, so they have to be registered before the first one is read.
  registerDefinitionClasses();
  return readNewDefinition(document,
                           [&](RDReportDefinition& report) { return readArchivedInto(archive, report); });
}

// Runs again for each archive that is read, while the table is built only the first time.
void registerDefinitionClasses() {
  static const ArchivedClass kClasses[] = {
      archived<RDReportDefinition>("RDReportDefinition"),
      archived<RDPaigeManager>("RDPaigeManager"),
      archived<RDSortField>("RDSortField"),
  };
  registerArchivedClasses(kClasses);
  registerPrinterClasses();
  registerFontClasses();
  registerFieldClasses();
  registerFormatClasses();
  registerBandClasses();
}

}  // namespace vr
