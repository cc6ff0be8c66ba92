// How the drawings of charts and maps are saved with a report's data. Readers do without what is missing.
//
//   67 { whether there are instances } 68      the stream "ObjectInstancesStream":
//        78 { count }   for each the records of its kind with its key before the end   79
//   97 { 1, stream } 98                        the stream "AnalysisGridsStream":
//        106 { count }   for each its values, its key, 101   107
//
//   key of an instance   69 { section, place, numbers, values, data source, place within a grid }
//   key of a grid        99 { location, data source, position, level }
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/standard_value_grid.h"
#include "charts/values/drawings.h"
#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/document/document_streams.h"
#include "report/document/report_document.h"
#include "report/objects/group_naming.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

constexpr uint16_t kInstancesTag = 67, kInstancesEnd = 68, kGridsTag = 97, kGridsEnd = 98, kGridEnd = 101,
                   kInstanceListEnd = 79, kGridListEnd = 107;
// The stream of the instances has a fixed id, so its record in the contents tells only whether
// there is one. The grids' stream gets a new id at each save, which record 97 stores behind the
// format. kGridFormat is the highest format that is handed to loadGrids.
constexpr uint32_t kInstanceStreamId = 1, kGridFormat = 1;
constexpr std::string_view kInstanceStream = "ObjectInstancesStream", kGridStream = "AnalysisGridsStream";

// The stored keys of drawings. Both kinds name an object by its location, and a data source by its place in
// the file.
struct StoredDrawingKey {
  ObjectLocation location;
  int16_t source = -1;
  std::vector<uint32_t> groupNumbers;
  std::vector<std::string> groupValues;
  uint32_t position = 0;
  uint16_t level = 0;
};

ErrorCode transferPlaceInSection(FieldSink& sink, StoredDrawingKey& key) {
  return TransferValues(sink, As::Short, key.location.section, key.location.place);
}
ErrorCode transferPlaceInGrid(FieldSink& sink, StoredDrawingKey& key) {
  auto& [a, b, c, d] = key.location.cell;
  return TransferValues(sink, As::Short, a, b, c, d);
}

// The order of the steps is the order in the record, so moving one makes reports saved before
// unreadable. The place within a grid stands last here, but second in the key of a grid.
constexpr Step<StoredDrawingKey> kInstanceKeySteps[] = {
    call<transferPlaceInSection>(),
    valueList<&StoredDrawingKey::groupNumbers, As::DWord>(As::Word),
    valueList<&StoredDrawingKey::groupValues, As::Text>(As::Word),
    field<&StoredDrawingKey::source>(As::Short),
    call<transferPlaceInGrid>({.group = 1}),
};
constexpr RecordForm<StoredDrawingKey> kInstanceKeyForm{69, kSourceRecordVersion, 4, kInstanceKeySteps};

constexpr Step<StoredDrawingKey> kGridKeySteps[] = {
    call<transferPlaceInSection>(),
    call<transferPlaceInGrid>(),
    field<&StoredDrawingKey::source>(As::Short),
    field<&StoredDrawingKey::position>(As::DWord),
    field<&StoredDrawingKey::level>(As::Word),
};
constexpr RecordForm<StoredDrawingKey> kGridKeyForm{99, kSourceRecordVersion, 1, kGridKeySteps};

struct Count {
  uint16_t value = 0;
};
constexpr Step<Count> kCountSteps[] = {field<&Count::value>(As::Word)};
constexpr RecordForm<Count> kInstanceListForm{78, kSourceRecordVersion, 1, kCountSteps},
    kGridListForm{106, kSourceRecordVersion, 1, kCountSteps};

// An archive is read for its object, and does not name the data source.
ErrorCode transferArchivedKey(FieldSink& sink, DSObjectInstanceKey& key) {
  // The sink decides whether this writes or reads. Numbers go as Long here and as DWord in record
  // 69. The object is not stored: LoadOfObject puts it into the key beforehand.
  if (auto e = TransferList(sink, key.groupNumbers, As::Word,
                            [&](uint32_t& number) { return TransferValue(sink, number, As::Long); }))
    return e;
  return TransferList(sink, key.groupValues, As::Word, [&](std::string& value) { return sink.Text(value); });
}

// The data source may be missing: then the drawing is left out.
ErrorCode findKeyParts(RDReportDocument& document, const StoredDrawingKey& key, RDAnalysisObject*& object,
                       DSDataSourceBase*& source) {
  // The cast gives null for an object of another class as well as for none, and both end the load
  // with notSupported. A missing source comes back as null with success, so a caller must test it
  // before adding the drawing.
  object =
      dynamic_cast<RDAnalysisObject*>(GetObjectAtLocation(*document.GetReportDefinition(), key.location));
  source = document.GetDataSourceManager()->GetDataSourceAt(key.source);
  return object ? ErrorCode() : QMSetError(error::notSupported);
}

// Decides whether a grid read from the file may be kept: one group whose names do not last is
// enough for a no. An object whose grid definition is of neither class, or missing, has no groups
// to ask and passes.
bool hasLastingNames(const RDAnalysisObject& object) {
  const RDValueGridDefinitionBase* data = object.GetValueGridDefinition();
  bool areLasting = true;
  if (const auto* standard = dynamic_cast<const RDStandardValueGridDefinition*>(data))
    for (size_t i = 0; i < standard->GetConditionCount(); ++i)
      areLasting &= HasLastingNames(*standard->GetConditionOptions(i));
  const auto* ofCrossTab = dynamic_cast<const RDCrossTabValueGridDefinition*>(data);
  if (const RDCrossTabObject* crossTab = ofCrossTab ? ofCrossTab->GetCrossTabObject() : nullptr)
    for (const Axis axis : kAxes)
      for (size_t i = 0; const RDGroupOptions* options = crossTab->GetDefinition().GetGroupOptions(axis, i);
           ++i)
        areLasting &= HasLastingNames(*options);
  return areLasting;
}

// What is to be saved of a store, with the places of the data sources.
template <class Store, class Admits>
auto chooseDrawings(Store& sources, const RDReportDocument& document, Admits&& admits) {
  using Entry = typename std::remove_cvref_t<decltype(sources.begin()->second.drawings)>::value_type;
  // These are pointers into the store, so nothing may be added to it or removed from it until they
  // are written. The list stops at 65535 entries, because the stored count has 16 bits and 65536
  // would be written as 0.
  std::vector<std::pair<const Entry*, int16_t>> chosen;
  // A source with a negative place is not stored in the file, so its drawings could not be
  // assigned to it again and are passed over.
  for (auto& [source, of] : sources)
    if (const int16_t place = document.GetDataSourceManager()->GetStoredIndex(source); place >= 0)
      for (const Entry& entry : of.drawings)
        if (chosen.size() < UINT16_MAX && admits(*entry.second)) chosen.emplace_back(&entry, place);
  return chosen;
}

// A stream that could not be written whole is not left in the file.
ErrorCode writeStream(RDReportDocument& document, uint16_t format, uint32_t id, std::string_view name,
                      ErrorCode failed, const std::function<ErrorCode(QMTSLVStream&)>& write) {
  DocumentStream stream(document, kSourceRecordVersion, SaveFormat(format));
  if (!stream.Create(id, name)) return QMSetError(failed);
  const ErrorCode failure = stream.Finish(write(stream));
  if (!failure) return 0;
  // Taken before the stream is dropped, so that the caller is told what went wrong in the writing,
  // wrapped in the general error for this stream.
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  stream.CloseAndDrop();
  return QMSetErrorWithCause(failed, cause);
}

}  // namespace

// ---- Instances

ErrorCode DSObjectInstanceManager::SaveTSLV(QMTSLVStream& contents) {
  // Must come before the choice, which sees only what is in sources_.
  adoptAllWaiting();
  const auto chosen = chooseDrawings(sources_, document_, [](auto& instance) { return instance.customized; });
  FieldSink sink(contents, true);
  // Record 67 is written even when nothing is chosen, with false in it and the mark 68 behind it,
  // and LoadTSLV counts on finding it. In that case no stream is created.
  bool any = !chosen.empty();
  if (auto e = sink.Begin(kInstancesTag, kSourceRecordVersion, 1)) return e;
  if (auto e = TransferValue(sink, any, As::Short)) return e;
  if (auto e = sink.End()) return e;
  if (any) {
    const auto write = [&](QMTSLVStream& stream) -> ErrorCode {
      FieldSink records(stream, true);
      Count count{uint16_t(chosen.size())};
      if (auto e = Transfer(records, count, kInstanceListForm)) return e;
      for (const auto& [entry, source] : chosen) {
        const auto& [key, drawing] = *entry;
        // The drawing goes before its key, as loadInstances chooses the kind by the tag of the
        // drawing's first record. The key names the object by location, since a pointer means
        // nothing in a file.
        StoredDrawingKey stored{GetObjectLocation(*document_.GetReportDefinition(), *key.object), source,
                                key.groupNumbers, key.groupValues};
        if (auto e = drawing->Save(records)) return e;
        if (auto e = Transfer(records, stored, kInstanceKeyForm)) return e;
        if (auto e = writeMark(stream, findDrawingKind(*key.object)->endTag)) return e;
      }
      return writeMark(stream, kInstanceListEnd);
    };
    if (auto e = writeStream(document_, contents.SaveFormat, kInstanceStreamId, kInstanceStream,
                             error::instancesNotSaved, write))
      return e;
  }
  return writeMark(contents, kInstancesEnd);
}

ErrorCode DSObjectInstanceManager::loadInstances(QMTSLVStream& stream) {
  Count count;
  if (auto e = readRecord(stream, count, kInstanceListForm, kInstanceListEnd)) return e;
  for (; count.value; --count.value) {
    uint16_t tag, version;
    uint32_t length;
    // Only the header is read here, since its tag chooses the kind: 76 leads to
    // DSChartInstance::Load, which goes on with the fields behind it. A tag of no kind ends the
    // load with notSupported.
    if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
    const auto kinds = drawingKinds();
    const auto kind = std::ranges::find(kinds, tag, &DrawingKind::tag);
    if (kind == kinds.end()) return QMSetError(error::notSupported);
    FieldSink sink(stream, false);
    // Holds what was read until the key, which comes later, has told the object that the instance
    // needs.
    DSObjectInstance::Maker make;
    StoredDrawingKey stored;
    RDAnalysisObject* object;
    DSDataSourceBase* source;
    if (auto e = kind->load(sink, nullptr, make)) return e;
    if (auto e = readRecord(stream, stored, kInstanceKeyForm, kind->endTag)) return e;
    if (auto e = readMark(stream, kind->endTag, kInstanceListEnd)) return e;
    if (auto e = findKeyParts(document_, stored, object, source)) return e;
    // Both pointers lead into the same table, so their addresses can be compared. A chart's record
    // whose location holds a map is refused here; otherwise the maker would cast the map to a
    // chart.
    if (findDrawingKind(*object) != &*kind) return QMSetError(error::notSupported);
    // Without a source the instance is dropped only now, with all its records read, so the stream
    // stands at the next one.
    if (source)
      add(*source, {object, std::move(stored.groupNumbers), std::move(stored.groupValues)}, make(*object));
  }
  return readMark(stream, kInstanceListEnd, kInstanceListEnd);
}

ErrorCode DSObjectInstanceManager::LoadTSLV(QMTSLVStream& contents) {
  bool any = false;
  FieldSink sink(contents, false);
  sink.stopTag = kInstancesEnd;
  if (auto e = sink.Begin(kInstancesTag, kSourceRecordVersion, 1)) return e;
  if (auto e = TransferValue(sink, any, As::Short)) return e;
  if (auto e = sink.End()) return e;
  if (any) {
    DocumentStream stream(document_, kSourceRecordVersion, SaveFormat(contents.SaveFormat));
    // Record 67 has promised instances, so a missing stream is an error. Unlike grids, they hold
    // what was customized and cannot be filled again from the data.
    if (!stream.Open(kInstanceStreamId, kInstanceStream)) return QMSetError(error::instancesNotRead);
    const ErrorCode failure = guarded([&] { return loadInstances(stream); });
    const QMErrorInfoPtr cause = failure ? QMMakeCurrentError(failure) : QMErrorInfoPtr();
    stream.CloseAndDrop();
    if (failure) return QMSetErrorWithCause(error::instancesNotRead, cause);
  }
  return readMark(contents, kInstancesEnd, kInstancesEnd);
}

// ---- Instances of one object, as undo and the clipboard keep them

ErrorCode DSObjectInstanceManager::SaveOfObject(QMArchive& archive, const RDReportObject& object) {
  adoptAllWaiting();
  std::vector<std::pair<const DSObjectInstanceKey*, const DSObjectInstance*>> chosen;
  for (const auto& [source, of] : sources_)
    for (const auto& [key, instance] : of.drawings)
      if (key.object == &object && instance->customized && chosen.size() < UINT16_MAX)
        chosen.emplace_back(&key, instance.get());
  // An empty list is the count alone: e is success then, and LoadOfObject stops at a 0 in the same
  // way. The kind, which is null for objects that are neither chart nor map, is therefore asked
  // for only when something was chosen.
  if (auto e = archive.WriteWord(uint16_t(chosen.size())); e || chosen.empty()) return e;
  if (auto e = archive.WriteLong(findDrawingKind(object)->archiveKind)) return e;
  FieldSink sink(archive);
  for (const auto& [key, instance] : chosen) {
    // A copy, because the transfer serves both directions and needs a key that it may change. In
    // an archive the key goes before the drawing, the reverse of the order in records.
    DSObjectInstanceKey stored = *key;
    if (auto e = transferArchivedKey(sink, stored)) return e;
    if (auto e = instance->Save(sink)) return e;
  }
  return 0;
}

ErrorCode DSObjectInstanceManager::LoadOfObject(QMArchive& archive, RDReportObject& object) {
  // Comes before the count is read, so that an archive without drawings leaves the object with
  // none instead of those it had.
  Discard(object);
  uint16_t count = 0;
  int32_t archiveKind = 0;
  if (auto e = archive.ReadWord(count); e || !count) return e;
  if (auto e = archive.ReadLong(archiveKind)) return e;
  const DrawingKind* kind = findDrawingKind(object);
  // An archive of a chart has kind 4, that of a map 5. The test must come before the cast below
  // and before the kind's load, which relies on the class of the object.
  if (!kind || archiveKind != kind->archiveKind) return QMSetError(error::notSupported);
  auto& analysis = static_cast<RDAnalysisObject&>(object);
  FieldSink sink(archive);
  // The archive does not tell the data source, so all drawings go to the first.
  DSDataSourceBase* source = document_.GetDataSourceManager()->GetDataSourceAt(0);
  for (; count; --count) {
    DSObjectInstanceKey key{&analysis};
    DSObjectInstance::Maker make;
    if (auto e = transferArchivedKey(sink, key)) return e;
    if (auto e = kind->load(sink, &analysis, make)) return e;
    // Without a data source the entries are still read to the last, so that whatever follows in
    // the archive is found in its place.
    if (source) add(*source, key, make(analysis));
  }
  return 0;
}

// ---- Grids

ErrorCode DSGridManager::SaveTSLV(QMTSLVStream& contents) {
  const auto chosen = chooseDrawings(sources_, document_, [](auto& grid) { return grid.IsStorable(); });
  // Without grids there is no record at all, which LoadTSLV takes as an empty list, and no stream
  // id is used up.
  if (chosen.empty()) return 0;
  uint32_t id = document_.nextStreamId++, format = kGridFormat;
  FieldSink sink(contents, true);
  if (auto e = sink.Begin(kGridsTag, kSourceRecordVersion, 1)) return e;
  if (auto e = TransferValues(sink, As::DWord, format, id)) return e;
  if (auto e = sink.End()) return e;
  const auto write = [&](QMTSLVStream& stream) -> ErrorCode {
    FieldSink records(stream, true);
    Count count{uint16_t(chosen.size())};
    if (auto e = Transfer(records, count, kGridListForm)) return e;
    for (const auto& [entry, source] : chosen) {
      const auto& [key, drawing] = *entry;
      // The lists of groups stay empty, as record 99 has no room for them: level and position tell
      // the grids of an object apart.
      StoredDrawingKey stored{.location = GetObjectLocation(*document_.GetReportDefinition(), *key.object),
                              .source = source,
                              .position = key.position,
                              .level = key.level};
      if (auto e = drawing->SaveTSLV(stream)) return e;
      if (auto e = Transfer(records, stored, kGridKeyForm)) return e;
      if (auto e = writeMark(stream, kGridEnd)) return e;
    }
    return writeMark(stream, kGridListEnd);
  };
  if (auto e =
          writeStream(document_, contents.SaveFormat, id, kGridStream, error::analysisGridsNotSaved, write))
    return e;
  return writeMark(contents, kGridsEnd);
}

ErrorCode DSGridManager::loadGrids(QMTSLVStream& stream) {
  Count count;
  if (auto e = readRecord(stream, count, kGridListForm, kGridListEnd)) return e;
  for (; count.value; --count.value) {
    Ref<DSAnalysisGrid> grid;
    StoredDrawingKey stored;
    RDAnalysisObject* object;
    DSDataSourceBase* source;
    if (auto e = DSAnalysisGrid::ReadFromStream(stream, grid)) return e;
    if (auto e = readRecord(stream, stored, kGridKeyForm, kGridEnd)) return e;
    if (auto e = readMark(stream, kGridEnd, kGridListEnd)) return e;
    if (auto e = findKeyParts(document_, stored, object, source)) return e;
    grid->SetObject(*object);
    // A grid that is left out has been read whole, so the loop can go on with the next. The
    // store's key has the level before the position, the stored form has them the other way round.
    if (source && hasLastingNames(*object))
      keep(*source, {object, stored.level, stored.position}, std::move(grid));
  }
  return readMark(stream, kGridListEnd, kGridListEnd);
}

// What is damaged, of a later format, or without lasting names is filled again.
ErrorCode DSGridManager::LoadTSLV(QMTSLVStream& contents) {
  uint32_t id = 0, format = 0;
  FieldSink sink(contents, false);
  const ErrorCode missing = sink.Begin(kGridsTag, kSourceRecordVersion, 1);
  // Both answers mean that the save wrote no record 97. Other failures are passed on.
  if (missing == error::recordNotFound || missing == error::endOfFile) return 0;
  if (missing) return missing;
  if (auto e = TransferValues(sink, As::DWord, format, id)) return e;
  if (auto e = sink.End()) return e;
  DocumentStream stream(document_, kSourceRecordVersion, SaveFormat(contents.SaveFormat));
  if (stream.Open(id, kGridStream)) {
    // A stream that cannot be read does not fail the load, and its error is cleared so that it is
    // not left behind as the current one. A stream of format 2, for example, is opened and dropped
    // unread.
    if (format <= kGridFormat && guarded([&] { return loadGrids(stream); })) QMClearError();
    stream.CloseAndDrop();
  }
  if (format > kGridFormat) return 0;  // It may end in another way.
  return readMark(contents, kGridsEnd, kGridsEnd);
}

}  // namespace vr
