// Graphs as files, in streams of the report and among the resources.
#include "charts/interface/chart_interface.h"
#include "charts/interface/graph_look.h"
#include "framework/compressed_records.h"
#include "framework/files/deflate.h"
#include "framework/files/implode.h"
#include "framework/files/memory_file.h"
#include "framework/objects/document_base.h"
#include "platform/res/resource.h"

namespace vr {
namespace {

namespace attribute = chartAttribute;

constexpr uint16_t kOlderGraphRecord = 0x103C;
// Bounds both what fill accepts and what unpacking may produce: 1 << 26 is 67,108,864 bytes, so a
// length that passes also fits the engine's int32_t sizes.
constexpr uint64_t kLargestGraph = 1 << 26;  // A look is a few thousand bytes.

// A file in the engine's memory, open for as long as it lives.
class RamFile {
 public:
  RamFile() : file_(chartBridge::AllocRamFile(0)) {
    // An engine status of 0 is success, hence the negation. Without an allocated file nothing is
    // opened, and isOpen_ stays false.
    isOpen_ = file_ && !chartBridge::IOopen(&path_, chartBridge::GetRamFileName(file_), 0, 1);
  }
  // The path is closed before the file it leads to is freed. Each step depends on what the
  // constructor achieved, so a half-built file is cleaned up too.
  ~RamFile() {
    if (isOpen_) chartBridge::IOclose(&path_);
    if (file_) chartBridge::FreeRamFile(file_);
  }
  RamFile(const RamFile&) = delete;
  explicit operator bool() const { return isOpen_; }
  ChartFilePath* path() { return &path_; }

  // The size is checked before it is narrowed to int32_t. Writing leaves the position at the end,
  // so it goes back to the start for the load that follows; IOseek answers the position, and 0 is
  // the one wanted.
  bool fill(std::string_view bytes) {
    return isOpen_ && bytes.size() <= kLargestGraph &&
           chartBridge::IOwrite(&path_, bytes.data(), int32_t(bytes.size())) == int32_t(bytes.size()) &&
           !chartBridge::IOseek(&path_, 0, kFromStart);
  }
  // The position at the end is the size. The view points into the engine's buffer, so it must be
  // copied before this object goes.
  std::string_view content() {
    const int32_t size = chartBridge::IOseek(&path_, 0, kFromEnd);
    const char* bytes = chartBridge::GetRamFileBuffer(file_);
    return bytes && size > 0 ? std::string_view(bytes, size_t(size)) : std::string_view();
  }

 private:
  ChartRamFile* file_;
  ChartFilePath path_;
  bool isOpen_;
};

constexpr char kOtherTemplate[] = "DefaultChart";

// A type without a row, or a colour other than these two, gets the general template.
std::string_view templateNameOf(ChartType type, VRGraphColor colour) {
  const ChartTypeRow* row = findChartType(type);
  if (row && colour == vrColorGraph) return row->inColour;
  if (row && colour == vrBlackAndWhiteGraph) return row->blackAndWhite;
  return kOtherTemplate;
}

}  // namespace

// ---- Files

ErrorCode DSChartInterface::WriteGraph(std::string& bytes, bool olderFormat) {
  if (!graph_) return QMSetError(error::notSupported);
  RamFile file;
  // The two entries answer different types, so the lambda is generic; 0 means success for both.
  const auto save = [&](const auto& entry) {
    return file && !entry(graph_, file.path(), kGraphFileFlags, 1, 0);
  };
  if (!(olderFormat ? save(chartBridge::OldSave_TIFFGraphPath) : save(chartBridge::Save_TIFFGraphPath)))
    return QMSetError(error::notSupported);
  bytes = file.content();
  return bytes.empty() ? QMSetError(error::memoryFull) : 0;
}

// Loads into the graph that is already there. The two stored values are zeroed only after a
// successful load, whatever the file held.
bool DSChartInterface::ReadGraph(std::string_view bytes) {
  if (!graph_) return false;
  RamFile file;
  if (!file.fill(bytes) || chartBridge::Load_TIFFGraphPath(graph_, file.path(), kGraphFileFlags))
    return false;
  const GraphLook graph(graph_);
  graph.set(attribute::StoredValue, 0);
  graph.set(attribute::SecondStoredValue, 0);
  return true;
}

// ---- Streams

ErrorCode DSChartInterface::SaveStoredGraph(QMDocBase& document, uint32_t number, bool olderFormat) {
  std::string bytes;
  if (auto e = WriteGraph(bytes, olderFormat)) return e;
  return SaveGraphFile(document, number, std::move(bytes));
}

ErrorCode DSChartInterface::SaveGraphFile(QMDocBase& document, uint32_t number, std::string bytes) {
  constexpr uint32_t kCreate = CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive;
  const auto stream = document.OpenStreamFile(number, kCreate, kGraphStream);
  if (!stream) return QMSetError(error::memoryFull);
  // Taken before the move, after which the string's length can't be relied on.
  const uint64_t length = bytes.size();
  QMMemFile source(std::move(bytes));
  uint64_t written = 0;
  if (auto e = QMDeflateCopier().Compress(&source, 0, length, *stream, written)) return e;
  // Closing can fail as well, and its error becomes the answer.
  return stream->Close();
}

bool DSChartInterface::LoadStoredGraph(QMDocBase& document, uint32_t number, bool packed) {
  std::string bytes;
  return LoadGraphFile(document, number, packed, bytes) && ReadGraph(bytes);
}

// Both ways of unpacking answer nonzero on failure and stop at kLargestGraph. The caller's bytes
// change only on success.
bool DSChartInterface::LoadGraphFile(QMDocBase& document, uint32_t number, bool packed, std::string& bytes) {
  const auto stream = document.OpenStreamFile(number, CFile::modeRead | CFile::shareExclusive, kGraphStream);
  uint64_t length = 0;
  if (!stream || stream->GetLength(length)) return false;
  QMMemFile expanded;
  if (packed ? QMDeflateCopier().Decompress(stream.get(), 0, length, expanded, kLargestGraph)
             : QMCompressedStream().Decompress(stream.get(), &expanded, false, 0, kLargestGraph))
    return false;
  bytes = expanded.GetBytes();
  return true;
}

// The records may expand to more than the graph: with a size of 3000 and 3072 bytes expanded, the
// last 72 are dropped. With 2900 the record is invalid.
ErrorCode DSChartInterface::LoadGraphFromRecord(uint32_t size, QMTLVFile& source) {
  QMMemFile expanded;
  const ErrorCode failure =
      DecompressRecordsToFile(source, kOlderGraphRecord, expanded, {.mostBytes = kLargestGraph});
  const std::string& bytes = expanded.GetBytes();
  if (failure || bytes.size() < size || !ReadGraph(std::string_view(bytes).substr(0, size)))
    return QMSetError(error::invalidTlvRecord);
  return 0;
}

// ---- Templates

bool DSChartInterface::LoadTemplate(ChartTypes types, VRGraphColor colour) {
  auto loadFile = [this](std::string_view name) {
    const std::string* file = resources().file(FileKind::Data, name);
    return file && ReadGraph(*file);
  };
  // Read before the template is loaded into the same graph, which would replace it.
  const auto currency = graph_ ? FindCurrencyFormat(GraphLook(graph_)) : std::nullopt;
  // A null graph fails both loads, so the code below has a graph to work on.
  if (!loadFile(templateNameOf(types.type, colour)) && !loadFile(kOtherTemplate)) return false;
  // Set after loading, because the general template needn't be of the type asked for.
  SetChartType(types);
  const GraphLook graph(graph_);
  if (currency) graph.set(attribute::ValueFormat, *currency);  // The style that is applied next keeps it.
  graph.set(attribute::TemplateValue, 0);
  // Whatever the template says, the axes of a new chart leave it to the engine how their numbers are written.
  ChartNumberFormat format = graph.get(attribute::DataFormat);
  // Only the kind changes; the template's other format fields stay, and both axes get the same
  // result.
  format.kind = ChartNumberKind::Automatic;
  graph.set(attribute::DataFormat, format);
  graph.set(attribute::SecondDataFormat, format);

  constexpr int16_t kTilt = 30, kThickness = 30, kPiesInRow = 3;
  // Asked first, so the flat look below can't reach a multiple pie.
  if (types.IsMultiplePie()) {
    graph.set(attribute::PieTitles, 1);
    graph.set(attribute::PieTilt, kTilt);
    graph.set(attribute::PieThickness, kThickness);
    graph.set(attribute::PiesInRow, kPiesInRow);
  } else if (types.subtype == ChartSubtype::Pie) {
    graph.set(attribute::PieTilt, 0);
    graph.set(attribute::PieThickness, 0);
  } else if (const ChartSubtypeRow* row = findChartSubtype(types); row && row->hidesMarkers()) {
    graph.set(attribute::MarkersShown, {.value = kMarkersHidden});
  }
  return true;
}

}  // namespace vr
