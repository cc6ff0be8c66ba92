// Entries for graph files. They lie in memory only: a RAM file has a name, by which it is opened, and a
// ChartFilePath is an open one with the position in it.
#include <algorithm>
#include <map>

#include "plugins/chart/qztsdk80/exports.h"
#include "plugins/chart/qztsdk80/graph_file.h"

namespace vr {

// The map below owns it; callers and open paths hold plain pointers, which must not be used after
// FreeRamFile.
struct ChartRamFile {
  std::string name, bytes;
};

namespace {

// Keeps every position within the int32_t that a path and the entries use.
constexpr int64_t kLargestFile = 1 << 28;  // bytes

using RamFiles = std::map<std::string, std::unique_ptr<ChartRamFile>, std::less<>>;

// The files are held by pointer, so the address that a caller has stays the same when the map
// changes.
RamFiles& ramFiles() {
  static RamFiles all;
  return all;
}

bool isOpen(const ChartFilePath* path) {
  return path && path->file;
}

// Writes at the path's position and moves it on. IOwrite writes everything or answers 0, so
// comparing the sizes is enough.
int16_t save(ChartGraph* graph, ChartFilePath* path) {
  if (!graph || !isOpen(path)) return kChartFailed;
  return answer<int16_t>(kChartFailed, [&]() -> int16_t {
    const std::string text = chartEngine::writeGraph(*graph);
    return IOwrite(path, text.data(), int32_t(text.size())) == int32_t(text.size()) ? kChartDone
                                                                                    : kChartFailed;
  });
}

}  // namespace

ChartRamFile* AllocRamFile(int32_t) {
  return answer<ChartRamFile*>(nullptr, [] {
    // The number only grows, so the name of a freed file is not given to a new one.
    static int64_t last = 0;
    auto file = std::make_unique<ChartRamFile>();
    file->name = "ram:" + std::to_string(++last);
    // Moving empties the pointer only when the map's entry is assigned, so the name can still be
    // read for the key.
    return (ramFiles()[file->name] = std::move(file)).get();
  });
}
void FreeRamFile(ChartRamFile* file) {
  // The search is over before the file is destroyed, and its name with it.
  if (file) ramFiles().erase(ramFiles().find(file->name));
}
const char* GetRamFileName(ChartRamFile* file) {
  return file ? file->name.c_str() : "";
}
// The pointer is good only until a write makes the file grow.
const char* GetRamFileBuffer(ChartRamFile* file) {
  return file ? file->bytes.data() : nullptr;
}

ChartStatus IOopen(ChartFilePath* path, const char* name, int32_t, int32_t) {
  *path = {};
  const auto found = ramFiles().find(std::string_view(name ? name : ""));
  if (found == ramFiles().end()) return kChartFailed;
  path->file = found->second.get();
  return kChartDone;
}
// Only the path is reset; the file and its bytes stay and can be opened again by name.
ChartStatus IOclose(ChartFilePath* path) {
  if (!isOpen(path)) return kChartFailed;
  *path = {};
  return kChartDone;
}
int32_t IOwrite(ChartFilePath* path, const void* data, int32_t size) {
  if (!isOpen(path) || size < 0 || path->position + int64_t(size) > kLargestFile) return 0;
  return answer(0, [&] {
    std::string& bytes = path->file->bytes;
    const size_t from = size_t(path->position), end = from + size_t(size);
    // Grows the file but does not shorten it: 5 bytes at position 10 make a 12 byte file 15 long,
    // while the same at position 0 leave it at 12.
    if (bytes.size() < end) bytes.resize(end);
    std::copy_n(static_cast<const char*>(data), size, bytes.data() + from);
    path->position = int32_t(end);
    return size;
  });
}
int32_t IOseek(ChartFilePath* path, int32_t offset, int32_t origin) {
  if (!isOpen(path)) return 0;
  const int64_t size = int64_t(path->file->bytes.size());
  const int64_t from = origin == kFromEnd ? size : origin == kFromCurrent ? path->position : 0;
  // Positions stay within the file, so a later write leaves no gap. In 10 bytes, -4 from the end
  // gives 6, and 5 from the end gives 10.
  path->position = int32_t(std::clamp<int64_t>(from + offset, 0, size));
  return path->position;
}

int16_t Load_TIFFGraphPath(ChartGraph* graph, ChartFilePath* path, int32_t) {
  if (!graph || !isOpen(path)) return kChartFailed;
  return answer<int16_t>(kChartFailed, [&]() -> int16_t {
    // Reads from the position to the end of the file, and leaves the position where it is.
    const auto text = std::string_view(path->file->bytes).substr(size_t(path->position));
    return chartEngine::readGraph(text, *graph) ? kChartDone : kChartFailed;
  });
}
int16_t Save_TIFFGraphPath(ChartGraph* graph, ChartFilePath* path, int32_t, int32_t, int32_t) {
  return save(graph, path);
}
ChartStatus OldSave_TIFFGraphPath(ChartGraph* graph, ChartFilePath* path, int32_t, int32_t, int32_t) {
  return ChartStatus(save(graph, path));
}

}  // namespace vr
