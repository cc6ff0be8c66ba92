// The stream "Contents" of a report or subreport:
//
//   100 { version, OLAP flag, name, kind, print date and time, whether they are fixed, saved-data flags, has
//         data, has variables, 0 { the document's header }, [id of the directory of saved data], designer
//         identity, older-format marker, extra streams, save preview, save format }
//   the definition   [the variables]   322 { where it was imported from }   101
//   with data:   107   where the values of OLAP grids are, if the report has such grids
//                67 ... 68   97 ... 98   of the drawings of charts and maps: how they look, and their numbers
//
// Saved data, parameters and extra streams lie in streams beside it.
#include "database/access/report_options.h"
#include "database/definition/database_definition.h"
#include "framework/app/message.h"
#include "framework/document/summary_info.h"
#include "framework/draw/shared_gdi.h"
#include "framework/options/options_store.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/document/document_streams.h"
#include "report/document/report_tree.h"
#include "report/fields/field_manager.h"
#include "report/needs/charts.h"
#include "report/needs/designer.h"
#include "report/needs/olap.h"
#include "report/objects/report_info.h"
#include "report/objects/subreport_links.h"
#include "report/saved/spill_storage.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameters.h"
#include "report/sources/source_records.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kEnd = QMTSLVStream::kEndOfContents;
constexpr uint16_t kNotStored = 0xFFFF;

struct ExtraStream {
  uint32_t id = 0;
  std::string name;
};

struct DocumentRecord : FileVersion {
  RDReportDocument& report;
  bool olap = false;
  std::string name;
  int32_t kind = 0;
  int32_t printDate = kNoDate, printTime = kNoTime;
  bool printDateFixed = false;
  uint16_t savedDataFlags = 0;
  bool hasData = false, hasVariables = false;
  uint32_t directoryId = 0;
  DesignerIdentity identity;
  // Older records end before some of these, which then keep the values that they have here.
  uint16_t olderMarker = kNotStored;
  std::vector<ExtraStream> extraStreams;
  int16_t savePreview = -1;
  int32_t saveFormat = -1;
};

ErrorCode warnOfLaterVersion(FieldSink& sink, DocumentRecord& record) {
  if (!sink.IsStoring() && !record.report.IsSubreport() &&
      record.withoutLetter() > kCurrentFileVersion.withoutLetter())
    QMMessageBoxIds(textId::designerComponentCaption, textId::reportFromLaterVersion, MB_ICONINFORMATION);
  return 0;
}

ErrorCode transferHeaderAndDirectory(FieldSink& sink, DocumentRecord& record) {
  QMDoc& document = record.report;  // The report's own SaveTSLV and LoadTSLV are what runs here.
  QMTSLVStream& stream = *sink.Records();
  if (auto e = sink.IsStoring() ? document.QMDoc::SaveTSLV(stream) : document.LoadTSLV(stream)) return e;
  return record.hasData ? TransferValue(sink, record.directoryId, As::DWord) : 0;
}

ErrorCode transferIdentity(FieldSink& sink, DocumentRecord& record) {
  return record.identity.Transfer(sink);
}

ErrorCode transferExtraStreams(FieldSink& sink, DocumentRecord& record) {
  return TransferList(sink, record.extraStreams, As::DWord, [&](ExtraStream& stream) {
    if (auto e = TransferValue(sink, stream.id, As::DWord)) return e;
    return sink.Text(stream.name);
  });
}

using R = DocumentRecord;
constexpr Step<R> kDocumentSteps[] = {
    field<&R::major>(As::Word),
    field<&R::minor>(As::Word),
    field<&R::letter>(As::Byte),
    field<&R::olap>(As::Short),
    field<&R::name>(As::Text),
    field<&R::kind>(As::Compact),
    call<warnOfLaterVersion>(),
    field<&R::printDate>(As::Long),
    field<&R::printTime>(As::Long),
    field<&R::printDateFixed>(As::Short),
    field<&R::savedDataFlags>(As::Short),
    field<&R::hasData>(As::Short),
    field<&R::hasVariables>(As::Short),
    call<transferHeaderAndDirectory>(),
    call<transferIdentity>({.group = 1}),
    field<&R::olderMarker>(As::Word, {.group = 2}),
    call<transferExtraStreams>({.group = 3}),
    field<&R::savePreview>(As::Short, {.group = 4}),
    field<&R::saveFormat>(As::Word, {.group = 5}),
};
constexpr RecordForm<R> kDocumentForm{RDReportDocument::kDocumentTag, kContentsVersion, 4, kDocumentSteps};

// Some versions wrote saved data that nobody can read any more: those with the number of
// FileFormat::Current, and those in the older format without its marker.
std::optional<SaveFormat> formatOfSavedData(const DocumentRecord& record) {
  const auto format = uint16_t(record.saveFormat < 0 ? record.olderMarker : record.saveFormat);
  if (format == uint16_t(SaveFormat::Older) && record.olderMarker < format) return {};
  if (format == uint16_t(FileFormat::Current) || format > uint16_t(SaveFormat::Current)) return {};
  return SaveFormat(format);
}

ErrorCode copyWhole(QMFileBase& from, QMFileBase& to) {
  uint64_t length, copied;
  if (auto e = from.GetLength(length)) return e;
  return QMCopyFileRange(from, 0, length, to, copied);
}

std::vector<RDGroupAreaPair*> groupsWithField(const RDReportDefinition& report) {
  std::vector<RDGroupAreaPair*> groups;
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
    if (group->GetGroupOptions().GetConditionField()) groups.push_back(group);
  return groups;
}

// While it lives, the columns whose values parameters offer are in use, and so are stored; also the
// dimensions of cubes of which only generations are shown, since they have what is selected.
class LinkedFieldsInUse {
 public:
  explicit LinkedFieldsInUse(RDReportDefinition& definition) : definition_(definition) {
    definition_.ApplyParameterLinks();
  }
  LinkedFieldsInUse(const LinkedFieldsInUse&) = delete;
  ~LinkedFieldsInUse() { definition_.ReleaseParameterLinks(); }

 private:
  RDReportDefinition& definition_;
};

}  // namespace

ErrorCode DesignerIdentity::Transfer(FieldSink& sink) {
  for (GUID* id : {&first, &second}) {
    if (auto e = TransferValue(sink, id->a, As::DWord)) return e;
    for (uint16_t* word : {&id->b, &id->c})
      if (auto e = TransferValue(sink, *word, As::Word)) return e;
    for (uint8_t& byte : id->d)
      if (auto e = TransferValue(sink, byte, As::Byte)) return e;
  }
  if (auto e = TransferValue(sink, firstValue, As::DWord)) return e;
  return TransferValue(sink, secondValue, As::DWord);
}

// ---- Reading

ErrorCode RDReportDocument::loadExtraStream(uint32_t id, const std::string& name) {
  std::unique_ptr<QMOleStreamFile> stored = OpenStreamFile(id, kReadStream, name);
  if (!stored) return 0;
  QMFileBase* copy = AddSpillStream(name);
  if (!copy) return QMSetError(error::memoryFull);
  ReplaceAtNextSave(id, name);
  return copyWhole(*stored, *copy);
}

// False: there are none, or they are damaged. The report opens all the same.
bool RDReportDocument::loadSavedData(QMTSLVStream& contents, uint32_t directoryId, SaveFormat format) {
  bool found = false;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = sources_->Load(directoryId, format, found); e || !found) return e;
    if (auto e = LoadParametersStream(format)) return e;
    if (!definition_->GetOlapGrids().empty())
      if (auto e = sources_->GetOlapGridStore().LoadTSLV(contents)) return e;
    for (DrawingStore* drawings : sources_->GetDrawingStores())
      if (auto e = drawings->LoadTSLV(contents)) return e;
    return 0;
  });
  if (failure) AbandonSavedData();
  return found && !failure;
}

void RDReportDocument::AbandonSavedData() {
  closeSharedStreams();
  sources_->DropAll();
  dropParameterSets();
}

ErrorCode RDReportDocument::LoadTSLV(QMTSLVStream& stream, bool withoutData) {
  DocumentRecord record{.report = *this, .identity = designerIdentity};
  if (auto e = readRecord(stream, record, kDocumentForm, kEnd)) return e;
  fileVersion = record;
  olap_ = record.olap;
  reportName_ = record.name;
  reportKind = record.kind;
  printDateTime_ = {record.printDate, record.printTime};
  printDateFixed_ = record.printDateFixed;
  designerIdentity = record.identity;
  if (record.savePreview >= 0) savePreview = record.savePreview;
  for (const ExtraStream& extra : record.extraStreams)
    if (auto e = loadExtraStream(extra.id, extra.name)) return e;

  if (auto e = RDReportDefinition::LoadTSLV(*this, stream)) return e;
  if (record.hasVariables)
    if (auto e = RDReportFormulaInterface::LoadTSLV(stream, formulaInterface_)) return e;
  // A faulty formula costs the report no data: they are there when somebody has corrected it.
  if (definition_->FinishLoading()) QMClearError();
  if (auto e = importInfo.LoadFromStream(stream)) {
    if (e != error::recordNotFound) return e;
    importInfo = {};
  }
  if (auto e = readMark(stream, kEnd, kEnd, kContentsVersion)) return e;
  if (auto e = LoadSubdocuments(withoutData)) return e;

  const std::optional<SaveFormat> format = formatOfSavedData(record);
  const bool withData =
      record.hasData && format && !withoutData && loadSavedData(stream, record.directoryId, *format);
  if (record.hasData && !withData) sources_->DropAll();  // what its subreports have loaded hangs from them
  return finishLoading(withData, withoutData ? 0 : record.savedDataFlags);
}

ErrorCode RDReportDocument::finishLoading(bool withData, uint16_t savedDataFlags) {
  // Setting the main report's own choice gives it to the subreports too.
  definition_->SetMorePrintEngineErrorMessages(
      definition_->GetDatabaseOptions().morePrintEngineErrorMessages);
  if (withData) {
    if (ReportView* view = firstView(); view && !view->AcceptsLoadedData())
      return QMSetError(error::savedDataRefused);
    if (GetSavedDataOptions().discardSavedDataOnLoad) {
      sources_->DiscardSavedData(/*withSubreports=*/true);
      dropParameterSets();
    }
  }
  SetSaveDataWithReport(savedDataFlags & (SaveData | SaveSummaries));
  SetSecondSavedDataFlag(savedDataFlags & SaveSummaries);

  const DateTime changed = modificationDate;  // What is dropped below is no change by the user.
  const std::vector<RDGroupAreaPair*> groups = groupsWithField(*definition_);
  if (auto e = definition_->GetDatabaseDefinition().OnReportLoaded()) return e;
  // The report could not run with a group whose field has gone.
  for (RDGroupAreaPair* group : groups)
    if (!group->GetGroupOptions().GetConditionField()) definition_->DeleteGroupAreaPair(*group, true);
  if (IsSubreport()) {  // which has no subreports of its own
    RemoveAllSubreportObjects(*definition_);
  } else {
    UpdateSubreportLinks(*definition_);
    FreeSharedGdiResources();  // Whoever needs them next makes them anew, with the system's colours of then.
  }
  modificationDate = changed;
  if (!printDateFixed_) printDateTime_ = {kNoDate, kNoTime};
  return FinishDocumentLoad();
}

ErrorCode RDReportDocument::FinishDocumentLoad() {
  constexpr uint16_t kFirstVersionWithSavedData = 5;
  definition_->GetFieldManager().ResolveParameterLinks();
  if (fileVersion.major >= kFirstVersionWithSavedData && !IsSubreport())
    sources_->DropSourcesWithoutSavedData();
  DropUnreferencedSubreports();
  InvalidateData();
  return 0;
}

// ---- Writing

ErrorCode RDReportDocument::writeDocumentRecord(QMTSLVStream& stream, uint32_t directoryId) {
  const RDReportDocument& main = GetMainReport();
  const bool withData = savesData();
  DocumentRecord record{fileVersion,
                        *this,
                        main.olap_,
                        reportName_,
                        reportKind,
                        GetPrintDate(),
                        GetPrintTime(),
                        IsPrintDateFixed(),
                        uint16_t((saveData_ ? SaveData : 0) | (saveSummaries_ ? SaveSummaries : 0)),
                        withData,
                        formulaInterface_ != nullptr,
                        directoryId,
                        designerIdentity,
                        uint16_t(stream.SaveFormat == OlderFormat ? OlderFormat : 0),
                        {},
                        savePreview,
                        stream.SaveFormat};

  for (const SpillStream& spilled : spillStreams_) {
    if (!withData && spilled.name.find(".data") != std::string::npos) continue;
    const uint32_t id = record.extraStreams.emplace_back(ExtraStream{nextStreamId++, spilled.name}).id;
    std::unique_ptr<QMOleStreamFile> stored = OpenStreamFile(id, kCreateStream, spilled.name);
    if (!stored) return QMSetError(error::memoryFull);
    ReplaceAtNextSave(id, spilled.name);
    if (auto e = copyWhole(*spilled.file, *stored)) return e;
    if (auto e = stored->Close()) return e;
  }
  if (SummaryInfo* summary = GetSummaryInfo(); summary && !IsSubreport() && !savePreview)
    summary->SetThumbnail({});
  return writeRecord(stream, record, kDocumentForm);
}

ErrorCode RDReportDocument::writeSavedData(QMTSLVStream& contents, uint32_t directoryId) {
  const auto format = SaveFormat(contents.SaveFormat);
  if (!GetMainReport().savingCopy_) sources_->ForgetFormerStreams();
  if (savesData() && format == SaveFormat::Current)
    if (auto e = sources_->PrepareSavedRecords()) return e;
  if (auto e = sources_->CloseSharedStreams()) return e;
  if (!savesData()) return GetMainReport().savingCopy_ ? ErrorCode() : sources_->ForgetSavedDataStreams();
  if (auto e = sources_->Save(directoryId, format)) return e;
  if (auto e = SaveParametersStream(format)) return e;
  if (!definition_->GetOlapGrids().empty())
    if (auto e = sources_->GetOlapGridStore().SaveTSLV(contents)) return e;
  for (DrawingStore* drawings : sources_->GetDrawingStores())
    if (auto e = drawings->SaveTSLV(contents)) return e;
  return 0;
}

// A run that failed may have given the database other values than those with which its procedures have found
// the records. The file has one value for each parameter that nobody was asked for.
// It is that of the records which the report shows now, if there are several.
static ErrorCode returnDatabaseValues(const RDReportDocument& report, DSDataSourceManager& sources) {
  const auto isShown = [&](const DSDataSourceBase& source) {
    return std::ranges::any_of(report.GetParameterSets(), [&](const DSReportParameters* set) {
      const DSDataSourceParameters* own = set->Find(report);
      return own && own->IsEqual(source.GetParameters(), {});
    });
  };
  for (const bool shown : {false, true})
    for (int32_t i = 0; const DSDataSourceBase* source = sources.GetDataSourceAt(i); ++i)
      if (source->HasSavedData() && !source->GetDepth() && !source->IsDrillDownSource() &&
          isShown(*source) == shown)
        if (auto e = source->GetParameters().ReturnDatabaseValues()) return e;
  return 0;
}

ErrorCode RDReportDocument::SaveTSLV(QMTSLVStream& stream) {
  if (!definition_) return QMSetError(error::notSupported);
  if (savesData())
    if (auto e = returnDatabaseValues(*this, *sources_)) return e;
  const bool older = stream.SaveFormat == OlderFormat;
  DropUnreferencedSubreports();  // before their numbers are written
  const LinkedFieldsInUse linked(*definition_);

  const uint32_t directoryId = savesData() ? nextStreamId++ : 0;
  const bool hasVariables = formulaInterface_ != nullptr;
  if (auto e = writeDocumentRecord(stream, directoryId)) return e;
  if (auto e = definition_->SaveTSLV(stream)) return e;
  if (hasVariables)
    if (auto e = formulaInterface_->SaveTSLV(stream)) return e;
  if (auto e = importInfo.SaveToStream(stream)) return e;
  if (auto e = writeMark(stream, kEnd, kContentsVersion)) return e;
  if (auto e = SaveSubdocuments(intptr_t(older ? FileFormat::Older : FileFormat::Current))) return e;
  if (auto e = writeSavedData(stream, directoryId)) return QMSetError(error::savedDataNotSaved, e);
  if (IsSubreport()) return 0;

  if (ReportView* view = firstView(); view && savesData() && !view->AcceptsSavedData(older))
    return QMSetError(error::savedDataRefused);
  FreeSharedGdiResources();
  return WriteReportInfo();
}

ErrorCode RDReportDocument::GatherReportInfo(ReportInfo& info) {
  return forEachReport(*this, [&](RDReportDocument& report) -> ErrorCode {
    if (report.definition_) info.AddDefinition(*report.definition_);
    return report.formulaInterface_ ? info.AddLibrariesOf(*report.formulaInterface_) : 0;
  });
}

ErrorCode RDReportDocument::WriteReportInfo() {
  ReportInfo info;
  if (auto e = GatherReportInfo(info)) return e;
  return info.WriteStream(*rootStorage);
}

}  // namespace vr
