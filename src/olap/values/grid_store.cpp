/*
 * Answers requests for the values of OLAP grids from a cache, and asks the cube when nothing is
 * kept under the key of the current slices. A grid that has been asked for is watched, so that its
 * values go when it changes or is deleted. Saving puts the cache into a stream of the document,
 * then writes a record that tells its format and number. Loading takes the record or the older
 * archive first, and both end in readStream, which fills the cache or, after a failure, empties
 * the store.
 */
#include "olap/values/grid_store.h"

#include <algorithm>

#include "charts/values/drawings.h"
#include "framework/files/implode.h"
#include "framework/objects/record_form.h"
#include "olap/cubes/query.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/values/grid_values.h"
#include "olap/values/stored_olap_grid.h"
#include "report/definition/report_definition.h"
#include "report/document/document_streams.h"
#include "report/document/report_document.h"
#include "report/saved/spill_storage.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/source_records.h"
#include "report/text/value_source.h"

namespace vr {
namespace {

// Saving, loading and dropping must use the same name, or the streams of saved reports are not
// found.
constexpr std::string_view kGridStream = "OlapGridStream";

// What tells the members of the slices apart: the texts of their fields, and the names of the other
// dimensions. When somebody chooses another member, the grid's values are forgotten.
ErrorCode makeSliceKey(DSRecordReader& reader, const RDOlapGridObject& object, std::string& key) {
  CurrentRecordValues values(reader);
  for (const auto& slice : object.GetDefinition().GetSlices()) {
    std::string text;
    if (!slice->IsFieldDriven())
      text = slice->GetDimensionName();
    else if (auto e = getFirstText(slice->GetFields(), values, text))
      return e;
    // Escaping keeps different slices from sharing a key. The texts "a;b" and "c" give a\;b;c; but
    // "a" and "b;c" give a;b\;c; instead.
    for (const char c : text) {
      if (c == ';' || c == '\\') key += '\\';
      key += c;
    }
    key += ';';
  }
  return 0;
}

// Unknown must stay above Plain: readStream tells formats it cannot read by that comparison.
enum StoreFormat : uint16_t { NoValues = 0, Imploded = 1536, Plain = 2048, Unknown };

struct StoredValues {
  uint16_t format = NoValues;
  uint32_t stream = 0, length = 0;
};

// Serves storing and loading alike. A record without values ends after its format. When loading,
// the length may be absent, and then stays 0.
ErrorCode transferStream(FieldSink& sink, StoredValues& stored) {
  if (stored.format == NoValues) return 0;
  if (auto e = TransferValue(sink, stored.stream, As::DWord)) return e;
  return sink.IsStoring() || sink.BytesLeft() ? TransferValue(sink, stored.length, As::DWord) : ErrorCode();
}

// The format must come first, since transferStream decides by it whether anything follows.
constexpr Step<StoredValues> kValuesSteps[] = {field<&StoredValues::format>(As::Word),
                                               call<transferStream>()};
constexpr RecordForm<StoredValues> kValuesForm{107, 0x700, 1, kValuesSteps};

// The imploded form takes a detour: the cache is saved in the older version to an unnamed file,
// which is then compressed into the real one. Without going back to its beginning, compression
// would start at the end of what was just written.
ErrorCode writeValues(QMFileBase& file, SpilledValueCache& cache, uint16_t format) {
  if (format == Plain) return cache.Save(file, kOlapGridVersion);
  const std::unique_ptr<QMFileBase> plain = OpenUnnamedFile();
  if (!plain) return QMSetError(error::memoryFull);
  if (auto e = cache.Save(*plain, kOlderOlapGridVersion)) return e;
  if (auto e = plain->SeekToBegin()) return e;
  return QMCompressedStream(plain.get(), &file).Compress();
}

ErrorCode readValues(QMFileBase& file, SpilledValueCache& cache, uint16_t format) {
  if (format != Imploded) return cache.Load(file);
  const std::unique_ptr<QMFileBase> plain = OpenUnnamedFile();
  if (!plain) return QMSetError(error::memoryFull);
  // Between the files of the constructor, up to a length that forged data cannot exceed.
  if (auto e = QMCompressedStream(&file, plain.get()).Decompress(nullptr, nullptr, false, 0, UINT32_MAX))
    return e;
  return cache.Load(*plain);
}

// Lets success pass, so that a result can be wrapped without being tested first.
ErrorCode transferFailed(ErrorCode cause) {
  return cause ? QMSetError(error::sourceDataTransferFailed, cause) : 0;
}

}  // namespace

// The grids may outlive the store, and would otherwise notify one that is gone.
OlapGridStore::~OlapGridStore() {
  for (RDOlapGridObject* object : watched_) object->RemoveDependent(this);
}

// ---- Values

ErrorCode OlapGridStore::GetGridData(DSRecordReader& reader, RDOlapGridObject& object, Ref<DSOLAPGrid>& grid,
                                     WhenMissing whenMissing) {
  grid = nullptr;
  std::string key;
  if (auto e = makeSliceKey(reader, object, key)) return e;
  watch(object);
  // Ends here on an error, on a hit, or when the caller does not want the cube to be asked. In the
  // last case grid is null without an error.
  if (auto e = cache_.Lookup(object, key, grid); e || grid || whenMissing == WhenMissing::GiveNull) return e;
  Ref<DSOLAPGrid> read;
  if (auto e = ReadOlapGrid(reader, object, read)) return e;
  watch(object);  // again, if reading has changed it
  if (auto e = cache_.Add(object, key, read)) return e;
  for (RDReportObject* other : document_.GetReportDefinition()->GetOlapGrids())  // They take these values.
    if (static_cast<RDOlapGridObject&>(*other).GetDefinition().NeedsSameValues(object.GetDefinition()))
      other->NotifyDependents(HintMembersRead);
  grid = std::move(read);
  return 0;
}

// A grid is entered once, so that a single RemoveDependent undoes it.
void OlapGridStore::watch(RDOlapGridObject& object) {
  if (std::ranges::find(watched_, &object) != watched_.end()) return;
  object.AddDependent(this);
  watched_.push_back(&object);
}

void OlapGridStore::InvalidateObject(RDOlapGridObject& object) {
  cache_.Release(object);
  if (std::erase(watched_, &object)) object.RemoveDependent(this);
}

// The grids stay watched. Their next request finds the cache empty and reads the cube again.
void OlapGridStore::Reset() {
  cache_.Clear();
  if (const RDReportDefinition* report = document_.GetReportDefinition())
    for (const Ref<RDOlapCubeInfo>& cube : report->GetCubeManager().GetCubeInfos()) cube->CloseCube();
}

// The cubes themselves are not kept here. What counts is the error of the first that cannot be
// found.
ErrorCode OlapGridStore::OpenCubes() {
  for (RDReportObject* grid : document_.GetReportDefinition()->GetOlapGrids()) {
    ComPtr<IOlapCube> cube;
    if (auto e = static_cast<RDOlapGridObject&>(*grid).GetDefinition().GetCubeInfo()->FindCube(cube))
      return e;
  }
  return 0;
}

// Other hints leave the values alone. The source is compared by address, and the grid is then
// taken from the watched list, so the source needs no cast.
void OlapGridStore::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint != HintDeleted && hint != HintValuesOutdated) return;
  const auto changed =
      std::ranges::find_if(watched_, [&](const QMObject* object) { return object == source; });
  if (changed == watched_.end()) return;
  RDOlapGridObject& object = **changed;
  DSDataSourceManager& sources = *document_.GetDataSourceManager();
  static_cast<DSGridManager&>(sources.GetGridManager()).DiscardOfGrid(object);
  InvalidateObject(object);
}

std::unique_ptr<OlapGridValues> createOlapGridStore(RDReportDocument& document) {
  return std::make_unique<OlapGridStore>(document);
}

// The cast relies on the manager's store being the one that createOlapGridStore makes.
ErrorCode GetOlapGridValues(DSRecordReader& reader, RDOlapGridObject& object, Ref<DSValueGrid>& grid) {
  grid = nullptr;
  DSDataSourceManager& sources = *object.GetReportDefinition()->GetDocument()->GetDataSourceManager();
  auto& store = static_cast<OlapGridStore&>(sources.GetOlapGridStore());
  Ref<DSOLAPGrid> found;
  if (auto e = store.GetGridData(reader, object, found)) return e;
  grid = std::move(found);
  return 0;
}

// ---- Saved data

ErrorCode OlapGridStore::SaveTSLV(QMTSLVStream& contents) {
  StoredValues stored;
  // An empty cache creates no stream, and its record holds only the format 0.
  const ErrorCode failure = cache_.IsEmpty() ? ErrorCode() : guarded([&]() -> ErrorCode {
    stored.format = contents.SaveFormat == OlderFormat ? Imploded : Plain;
    stored.stream = document_.nextStreamId++;
    document_.ReplaceAtNextSave(stored.stream, kGridStream);
    const auto file = document_.OpenStreamFile(stored.stream, kCreateStream, kGridStream);
    if (!file) return QMSetError(error::memoryFull);
    if (auto e = writeValues(*file, cache_, stored.format)) return e;
    uint64_t length;
    if (auto e = file->GetLength(length)) return e;
    stored.length = uint32_t(length);
    return file->Close();
  });
  // The record comes last because it holds the length of the finished stream. If the stream
  // failed, no record is written.
  return transferFailed(failure ? failure : writeRecord(contents, stored, kValuesForm));
}

ErrorCode OlapGridStore::readStream(uint16_t format, uint32_t id) {
  if (!format || !id) return 0;
  ErrorCode failure;
  if (format <= Plain) {  // Values in an unknown format are dropped without an error: the cube has them.
    const auto file = document_.OpenStreamFile(id, kReadStream, kGridStream);
    failure =
        file ? guarded([&] { return readValues(*file, cache_, format); }) : QMSetError(error::endOfFile);
  }
  // The error is captured before the stream is dropped and the store reset, as either might
  // replace it.
  const QMErrorInfoPtr cause = failure ? QMMakeCurrentError(failure) : QMErrorInfoPtr();
  document_.DropLoadedStream(id, kGridStream);
  if (failure) {
    Reset();
    return QMSetErrorWithCause(error::sourceDataTransferFailed, cause);
  }
  // These values came without a request for them, so the grids are not watched yet. Unwatched, a
  // changed grid would go on showing the loaded values.
  for (RDReportObject* grid : document_.GetReportDefinition()->GetOlapGrids())
    watch(static_cast<RDOlapGridObject&>(*grid));
  return 0;
}

ErrorCode OlapGridStore::LoadTSLV(QMTSLVStream& contents) {
  StoredValues stored;
  if (auto e = readRecord(contents, stored, kValuesForm, QMTSLVStream::kEndOfContents))
    return transferFailed(e);
  return readStream(stored.format, stored.stream);
}

// The number of the stream follows only a format other than 0. Without it the id stays 0, and
// readStream has nothing to do. Any format but Imploded becomes Unknown, so its stream is dropped
// and the values come from the cube.
ErrorCode OlapGridStore::LoadArchive(QMArchive& archive) {
  uint16_t format = 0;
  uint32_t id = 0;
  if (auto e = archive.ReadWord(format)) return transferFailed(e);
  if (format)
    if (auto e = archive.ReadDWord(id)) return transferFailed(e);
  // Archives of older reports know one format.
  return readStream(uint16_t(format == Imploded ? Imploded : Unknown), id);
}

}  // namespace vr
