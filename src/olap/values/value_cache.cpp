/*
 * Keeps packed grids one behind the other in temporary storage and finds them through two maps:
 * grids_ leads from a grid object to its entries, and shown_ owns those entries under a text that
 * describes what is shown. Lookup and Add both reach them through valuesOf; Add appends bytes,
 * Lookup unpacks them and holds on to the last grid. Save writes the entries of the report's grids
 * as header, data and index, and Load rebuilds maps and storage from that. Entries hold offsets
 * into the storage, so both must be filled and cleared together.
 */
#include "olap/values/value_cache.h"

#include <algorithm>
#include <set>

#include "framework/files/file_buffer.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/values/stored_olap_grid.h"
#include "platform/ole/byte_reader.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

constexpr uint16_t kCacheVersion = 1536, kHeaderSize = 28, kFirstHeaderSize = 26;
constexpr uint16_t kFirstGridVersion = 1536;  // of files that do not tell it

struct CacheHeader {
  uint32_t count = 0, indexStart = 0, indexLength = 0, dataStart = kHeaderSize, dataLength = 0;
  uint16_t gridVersion = kFirstGridVersion;

  std::string Pack() const {
    std::string bytes;
    appendNumber(bytes, kCacheVersion);
    appendNumber(bytes, kHeaderSize);
    appendNumber(bytes, count);
    appendNumber(bytes, kCacheVersion);
    for (const uint32_t place : {indexStart, indexLength, dataStart, dataLength}) appendNumber(bytes, place);
    appendNumber(bytes, gridVersion);
    return bytes;
  }

  // Reads the 26 bytes that both kinds of header have, then the version of the grids if the size
  // says 28 or more. A shorter header leaves gridVersion at its default. Whatever else a longer
  // one holds is passed over, because readFile seeks to dataStart.
  ErrorCode Read(QMFileBase& file) {
    std::string bytes(kFirstHeaderSize, '\0');
    if (auto e = file.ReadAll(bytes.data(), bytes.size())) return QMSetError(error::totalsHeaderNotRead, e);
    ByteReader in(bytes);
    const auto version = in.number<uint16_t>(), size = in.number<uint16_t>();
    count = in.number<uint32_t>();
    if (version != kCacheVersion || in.number<uint16_t>() != kCacheVersion)
      return QMSetError(error::unsupportedTotalsVersion);
    for (uint32_t* place : {&indexStart, &indexLength, &dataStart, &dataLength})
      *place = in.number<uint32_t>();
    if (size < kHeaderSize) return 0;
    if (auto e = file.ReadAll(&gridVersion, sizeof gridVersion))
      return QMSetError(error::totalsHeaderNotRead, e);
    return gridVersion <= kOlapGridVersion ? ErrorCode() : QMSetError(error::unsupportedTotalsVersion);
  }
};

// Subtracts instead of adding, so that no sum can overflow. With a file of 188 bytes, start 28 and
// length 160 fit, as 160 <= 188 - 28; length 161 does not.
bool liesWithin(uint64_t start, uint64_t length, uint64_t whole) {
  return start <= whole && length <= whole - start;
}

bool usesNumbers(uint16_t gridVersion) {
  return gridVersion >= kOlapGridVersion;
}

// All that the values of a grid depend on, besides the members that fields tell.
std::string describeShown(const RDOlapGridObject& object) {
  const RDOlapGridDefinition& definition = object.GetDefinition();
  std::string shown;
  // The length in front keeps neighbours apart: "ab" and "c" give 2:ab1:c, but "a" and "bc" give
  // 1:a2:bc. Without it two different designs could get the same text and share values. For the
  // same reason the lists of dimensions and members are preceded by their counts.
  const auto add = [&](const std::string& text) {
    shown += std::to_string(text.size()) + ':' + text;
  };
  const auto addNumber = [&](int64_t number) {
    add(std::to_string(number));
  };
  if (const RDOlapCubeInfo* cube = definition.GetCubeInfo()) {
    const OlapCubeTexts& texts = cube->GetTexts();
    for (const std::string* text :
         {&texts.driverPath, &texts.databaseName, &texts.cubeName, &texts.userName, &texts.connectionString})
      add(*text);
  }
  addNumber(definition.GetUseAliases());
  for (const Axis axis : kAxes) {
    addNumber(int64_t(definition.GetDimensionCount(axis)));
    for (size_t i = 0; i < definition.GetDimensionCount(axis); ++i) {
      const RDOlapDimensionSelection& selection = *definition.GetDimension(axis, i);
      add(selection.dimension);
      for (const int64_t number : {int64_t(selection.firstGeneration), int64_t(selection.lastGeneration),
                                   int64_t(selection.mode), int64_t(selection.members.size())})
        addNumber(number);
      for (const OlapMemberItem& member : selection.members) {
        add(member.uniqueName);
        addNumber(member.relation);
      }
    }
  }
  for (const auto& slice : definition.GetSlices()) {
    add(slice->GetDimensionName());
    addNumber(slice->IsFieldDriven());
    add(slice->GetMemberName());
  }
  return shown;
}

using Grids = std::vector<RDReportObject*>;

// In the order in which a report that is opened meets them, whatever order they were made in.
Grids gridsAsSaved(const RDReportDefinition& definition) {
  // The place in this list is the key of a grid in the older version, so the order of the loops,
  // header before footer within each pair, is part of what is saved.
  Grids grids;
  for (const auto& pair : definition.GetAreaPairs())
    for (const bool header : {true, false})
      for (const auto& section : pair->GetArea(header).GetSections())
        for (const auto& object : section->GetObjects())
          if (object->IsOlapGridObject()) grids.push_back(object.get());
  return grids;
}

uint16_t keyOf(const Grids& grids, const RDOlapGridObject& grid, uint16_t gridVersion) {
  return usesNumbers(gridVersion) ? grid.GetGridNumber() : uint16_t(indexIn(grids, &grid));
}

RDOlapGridObject* findGrid(const Grids& grids, uint16_t key, uint16_t gridVersion) {
  // The first grid with the key wins. The cast needs a list of nothing but OLAP grids.
  for (RDReportObject* object : grids)
    if (auto& grid = static_cast<RDOlapGridObject&>(*object); keyOf(grids, grid, gridVersion) == key)
      return &grid;
  return nullptr;
}

}  // namespace

SpilledValueCache::SpilledValueCache(RDReportDocument& document) : document_(document) {}

SpilledValueCache::~SpilledValueCache() = default;

RDReportDefinition& SpilledValueCache::definition() const {
  return *document_.GetReportDefinition();
}

// ---- Single grids

SpilledValueCache::ValuesOfGrid& SpilledValueCache::valuesOf(RDOlapGridObject& object) {
  // The description is made only at the first call for an object; later calls use the pointer kept
  // here. After a change of design the object therefore stays with its old entries until Release.
  // The pointer itself stays valid while others are added, since a std::map does not move its
  // elements.
  ValuesOfGrid& values = grids_[&object];
  if (!values.entries) values.entries = &shown_[describeShown(object)];
  return values;
}

ErrorCode SpilledValueCache::read(RDOlapGridObject& object, const Entry& entry, Ref<DSOLAPGrid>& grid) {
  std::string_view bytes;
  if (auto e = storage_->bytes.Read(entry.offset, entry.length, bytes)) return e;
  return unpackOlapGrid(bytes, entry.version, object, grid);
}

ErrorCode SpilledValueCache::Lookup(RDOlapGridObject& object, const std::string& key, Ref<DSOLAPGrid>& grid) {
  grid = nullptr;
  auto& [entries, lastKey, last] = valuesOf(object);
  const auto entry = entries->find(key);
  // Asked before the grid in memory, so an entry that is gone is not answered from there.
  if (entry == entries->end()) return 0;
  if (!last || lastKey != key) {
    // lastKey counts only while last is set. Emptying last first means that a failed read leaves
    // no grid under a wrong key.
    last = nullptr;
    if (auto e = read(object, entry->second, last)) {
      // The entries are shared, so the unreadable one is gone for every grid that shows the same,
      // and the next Lookup finds nothing.
      entries->erase(entry);
      return QMSetError(error::storedGridNotRead, e);
    }
    lastKey = key;
  }
  grid = last;
  return 0;
}

ErrorCode SpilledValueCache::Add(RDOlapGridObject& object, const std::string& key, Ref<DSOLAPGrid> grid) {
  std::string bytes;
  if (auto e = packOlapGrid(*grid, object.GetGridNumber(), kOlapGridVersion, bytes)) return e;
  if (!storage_)
    storage_ = std::make_unique<Storage>(makeRef<TempStorageCache>(document_.GetSpillStorage()).get());
  // Taken before Append, as the new bytes begin where the old ones end. An entry that is replaced
  // leaves its bytes unused in the storage until Clear.
  const uint32_t offset = storage_->bytes.GetLength();
  if (auto e = storage_->bytes.Append(bytes)) return e;
  ValuesOfGrid& values = valuesOf(object);
  (*values.entries)[key] = {offset, uint32_t(bytes.size()), kOlapGridVersion};
  values.lastKey = key;
  values.last = std::move(grid);
  return 0;
}

void SpilledValueCache::Release(const RDOlapGridObject& object) {
  // Only the link is cut: the entries stay in shown_, where valuesOf finds them again for an
  // object with the same description. It has to happen before the object is destroyed, because
  // write goes through these pointers.
  grids_.erase(const_cast<RDOlapGridObject*>(&object));
}

bool SpilledValueCache::IsEmpty() const {
  // Entries in shown_ that no grid refers to do not count, so this can be true while the storage
  // still holds bytes.
  return std::ranges::all_of(grids_, [](const auto& grid) { return grid.second.entries->empty(); });
}

void SpilledValueCache::Clear() {
  grids_.clear();
  shown_.clear();
  storage_ = nullptr;
}

// ---- Saving

ErrorCode SpilledValueCache::repack(RDOlapGridObject& object, const Entry& entry, uint16_t key,
                                    uint16_t version, std::string& bytes) {
  // Another version needs the grid unpacked and packed anew; in the same version the bytes can be
  // copied, with only the key exchanged.
  if (entry.version != version) {
    Ref<DSOLAPGrid> grid;
    if (auto e = read(object, entry, grid)) return e;
    return packOlapGrid(*grid, key, version, bytes);
  }
  // The bytes of a grid begin with its key, which may be another one now.
  std::string_view stored;
  if (auto e = storage_->bytes.Read(entry.offset, entry.length, stored)) return e;
  appendNumber(bytes, key);
  // Leaves out the old key of two bytes. The minimum keeps substr from throwing where fewer are
  // stored.
  bytes += stored.substr(std::min(sizeof key, stored.size()));
  return 0;
}

ErrorCode SpilledValueCache::write(QMFileBase& file, uint16_t gridVersion) {
  CacheHeader header;
  header.gridVersion = gridVersion;
  std::string bytes = header.Pack(), index;
  // Holds the place of the header, whose counts and lengths are known only at the end. Grids of
  // 100 and 60 bytes get offsets 0 and 100; dataLength becomes 160 and the index begins at 28 +
  // 160 = 188.
  if (auto e = file.Write(bytes.data(), bytes.size())) return QMSetError(error::totalsHeaderNotWritten, e);
  const Grids grids = gridsAsSaved(definition());
  uint64_t dataLength = 0;
  for (auto& [object, values] : grids_) {
    const uint16_t key = keyOf(grids, *object, gridVersion);
    if (findGrid(grids, key, gridVersion) != object) continue;  // It is gone, or its number is not its own.
    // Grids that share entries each write them under their own key, so shared bytes stand in the
    // file more than once.
    for (const auto& [text, entry] : *values.entries) {
      // The index has two bytes for the length of a text; a longer one is left out without failing
      // the save.
      if (text.size() > UINT16_MAX) continue;
      bytes.clear();
      if (auto e = repack(*object, entry, key, gridVersion, bytes)) return e;
      if (auto e = file.Write(bytes.data(), bytes.size())) return e;
      appendNumber(index, key);
      appendNumber(index, uint32_t(dataLength));
      appendNumber(index, uint16_t(text.size()));
      index += text;
      dataLength += bytes.size();
      ++header.count;
    }
  }
  // The sum is made in 64 bits, so offsets cut to 32 bits above cannot end up in a file whose
  // header is completed.
  if (header.dataStart + dataLength + index.size() > UINT32_MAX) return QMSetError(error::notSupported);
  header.dataLength = uint32_t(dataLength);
  header.indexStart = header.dataStart + header.dataLength;
  header.indexLength = uint32_t(index.size());
  if (auto e = file.Write(index.data(), index.size())) return QMSetError(error::gridIndexNotWritten, e);
  bytes = header.Pack();
  ErrorCode failure = file.SeekToBegin();
  if (!failure) failure = file.Write(bytes.data(), bytes.size());
  return withCause(error::totalsHeaderNotWritten, failure);
}

ErrorCode SpilledValueCache::Save(QMFileBase& file, uint16_t gridVersion) {
  QMFileBuffer buffer(file);
  ErrorCode failure = guarded([&] { return write(buffer, gridVersion); });
  // The buffer may still hold the last bytes, so a save has succeeded only after Flush.
  if (!failure) failure = buffer.Flush();
  return withCause(error::gridsNotSaved, failure);
}

// ---- Loading

ErrorCode SpilledValueCache::readFile(QMFileBase& file) {
  CacheHeader header;
  uint64_t length;
  if (auto e = file.GetLength(length)) return e;
  if (auto e = file.SeekToBegin()) return e;
  if (auto e = header.Read(file)) return e;
  if (!liesWithin(header.dataStart, header.dataLength, length) ||
      !liesWithin(header.indexStart, header.indexLength, length))
    return QMSetError(error::totalsHeaderNotRead, QMSetError(error::endOfFile));

  std::string index(header.indexLength, '\0');
  if (auto e = file.Seek(header.indexStart)) return e;
  if (auto e = file.ReadAll(index.data(), index.size())) return QMSetError(error::gridIndexNotRead, e);
  ByteReader in(index);
  // The end of the data stands in the set from the start, so the last grid also finds an end.
  std::set<uint32_t> starts{header.dataLength};  // A grid ends where the next one begins.
  for (uint32_t i = 0; i < header.count; ++i) {
    const auto key = in.number<uint16_t>();
    const auto offset = in.number<uint32_t>();
    const std::string text(in.take(in.number<uint16_t>()));
    if (!in.ok() || offset >= header.dataLength) return QMSetError(error::gridIndexNotRead);
    // Keys of the older version are places, here in the report's own list, and not in one from
    // gridsAsSaved as in write.
    RDOlapGridObject* grid = findGrid(definition().GetOlapGrids(), key, header.gridVersion);
    if (!grid) return QMSetError(error::gridIndexNotRead, QMSetError(error::notSupported));
    (*valuesOf(*grid).entries)[text] = {offset, 0, header.gridVersion};
    // Inserted even if the entry replaced one with the same text from a sharing grid: the start of
    // the replaced one still bounds its neighbour.
    starts.insert(offset);
  }
  // Lengths can be told only when all starts are known. With starts 0 and 100 and an end of 160,
  // the entry at 0 gets 100 bytes and the one at 100 gets 60. Since each offset is below
  // dataLength, upper_bound finds a start.
  for (auto& [shown, entries] : shown_)
    for (auto& [text, entry] : entries) entry.length = *starts.upper_bound(entry.offset) - entry.offset;

  storage_ = std::make_unique<Storage>(makeRef<TempStorageCache>(document_.GetSpillStorage()).get());
  if (auto e = file.Seek(header.dataStart)) return e;
  // The data lands at the beginning of a new storage, so offsets from the file hold there
  // unchanged.
  return storage_->bytes.ReadFrom(file, header.dataLength);
}

ErrorCode SpilledValueCache::Load(QMFileBase& file) {
  Clear();
  const ErrorCode failure = guarded([&] { return readFile(file); });
  if (!failure) return 0;
  // A failure may come after entries were made but before their lengths or bytes are there; none
  // of them may remain.
  Clear();
  return QMSetError(error::gridsNotLoaded, failure);
}

}  // namespace vr
