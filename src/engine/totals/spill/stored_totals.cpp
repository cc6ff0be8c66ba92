// Stored totals are one region. Numbers are little-endian, and offsets count from its beginning.
//
//   header       38 bytes: RegionHeader
//   levels       40 bytes each, from the report inwards: LevelHeader
//   grids        of cross-tabs (stored_grid.h)
//   summaries    level by level, from the innermost outwards (summary_packing.h)
//   for each level, from the report inwards:
//     subtotals  16 bytes each: SpilledSubtotal
//     ranges     16 bytes each: SpilledRange; for subtotals whose records do not lie together
//     hierarchy  6 bytes each: SpilledHierarchy; one for each subtotal of a hierarchical level
//     names      8 bytes each: SpilledName, with an offset from here; then the texts. Only for level 1.
//   grid index   16 bytes each: SpilledGrid, level by level
//
// Older regions have shorter headers, and lack what these do not mention. The oldest have the places of index
// and grids in the reserved words.
#include "engine/totals/spill/stored_totals.h"

#include <cstring>

#include "framework/files/file_buffer.h"

namespace vr {
namespace {

// The fields fill 38 bytes, but alignment makes the struct longer in memory, so code that stores
// or reads it must use kSize and not sizeof. The oldest header of 24 bytes ends right after
// gridLength. Fields that a shorter header lacks keep the defaults given here.
struct RegionHeader {
  static constexpr uint16_t kSize = 38, kOldestSize = 24, kVersion = 1361, kOlderVersion = 1360;
  uint16_t version = kVersion, size = kSize, levelCount = 0, gridRecordSize = 0;
  uint32_t gridCount = 0, reserved[2] = {}, gridLength = 0;
  uint32_t gridIndex = kNoOffset, grids = kNoOffset;
  uint16_t gridVersion = 2048, mustBeZero[2] = {};  // 2048: kGridVersion in stored_grid.h
};
// Set for a region whose header ends before gridVersion; the default of 2048 would otherwise stay
// and claim the newest form for the oldest grids.
constexpr uint16_t kOldestGridVersion = 1536;

// A header of 32 bytes ends before hierarchy and names. Both then stay kNoOffset, which readLevel
// takes as their absence.
struct LevelHeader {
  static constexpr uint32_t kSize = 40, kOldestSize = 32;
  uint32_t size = kSize;
  uint16_t subtotalSize = sizeof(SpilledSubtotal), rangeSize = sizeof(SpilledRange);
  uint32_t subtotalCount = 0, subtotals = kNoOffset;
  uint32_t rangeCount = 0, ranges = kNoOffset;
  uint32_t summaries = 0, summaryLength = 0;
  uint32_t hierarchy = kNoOffset, names = kNoOffset;
};
// Level headers are written with sizeof, so padding would shift whatever follows. SpilledHierarchy
// stays at 6 bytes because its child count is split into halves; a uint32_t there would align it
// to 8.
static_assert(sizeof(LevelHeader) == LevelHeader::kSize && sizeof(SpilledHierarchy) == 6);

// ---- Writing

class RegionWriter {
 public:
  // Lays out the whole region before a byte is written. Each call of place() hands out the next
  // stretch, so the calls here must keep the order in which write() puts out the parts; a part
  // moved in one of them alone makes the stored offsets wrong.
  RegionWriter(const StoredLevels& levels, StoredGrids& grids)
      : levels_(levels), grids_(grids), headers_(levels.size()) {
    region_.levelCount = uint16_t(levels.size());
    // The headers take the beginning, so the result, 0, is not needed. With two levels they end at
    // 38 + 2 * 40 = 118, where the grids begin.
    place(RegionHeader::kSize + LevelHeader::kSize * levels.size());
    region_.gridLength = grids.bytes.GetLength();
    const uint32_t gridsAt = place(region_.gridLength);
    // Summaries go from the innermost level outwards, although headers_ is indexed from the report
    // inwards. write() and this loop both count down for that reason.
    for (size_t i = levels.size(); i--;) {
      headers_[i].summaryLength = levels[i]->summaries.GetLength();
      headers_[i].summaries = place(headers_[i].summaryLength);
    }
    for (size_t i = 0; i < levels.size(); ++i) {
      const StoredLevel& level = *levels[i];
      headers_[i].subtotalCount = level.subtotals.size();
      headers_[i].rangeCount = level.ranges.size();
      headers_[i].subtotals = place(level.subtotals);
      // An empty part keeps kNoOffset, so that the reader skips it and does not go looking for it.
      if (level.ranges.size()) headers_[i].ranges = place(level.ranges);
      if (level.hierarchy.size()) headers_[i].hierarchy = place(level.hierarchy);
      if (level.names.size()) headers_[i].names = place(level.names);
      // The texts get no offset of their own. They follow the names directly, and readNames finds
      // them by the size of the names.
      place(level.nameTexts.GetLength());
    }
    for (const auto& level : grids.levels) region_.gridCount += level.size();
    // Without grids the record size stays 0 and both offsets stay kNoOffset. readGrids looks at
    // gridCount first and so never uses them.
    if (!region_.gridCount) return;
    region_.gridRecordSize = sizeof(SpilledGrid);
    region_.gridVersion = grids.version;
    region_.grids = gridsAt;
    region_.gridIndex = place(uint64_t(region_.gridCount) * sizeof(SpilledGrid));
  }
  // Kept in 64 bits, so that writeStoredTotals can notice a region too long for 32-bit offsets.
  uint64_t length() const { return length_; }

  // Puts out the parts one after the other without seeking. The offsets hold only if each part is
  // exactly as long as the constructor assumed, so neither levels nor grids may change in between.
  ErrorCode write(QMFileBase& file) {
    if (auto e = file.Write(&region_, RegionHeader::kSize))
      return QMSetError(error::totalsHeaderNotWritten, e);
    for (const LevelHeader& header : headers_)
      if (auto e = file.Write(&header, sizeof header)) return QMSetError(error::levelHeaderNotWritten, e);
    if (auto e = grids_.bytes.WriteTo(file)) return QMSetError(error::gridsNotSaved, e);
    for (size_t i = levels_.size(); i--;)
      if (auto e = levels_[i]->summaries.WriteTo(file)) return QMSetError(error::summariesNotWritten, e);
    for (StoredLevel* level : levels_)
      if (auto e = writeLevel(*level, file)) return QMSetError(error::totalsLevelNotWritten, e);
    for (const auto& level : grids_.levels)
      if (auto e = level.Write(file))
        return QMSetError(error::gridsNotSaved, QMSetError(error::gridIndexNotWritten, e));
    return 0;
  }

 private:
  // Answers the length so far and then adds the size: at 118, a part of 50 bytes gets offset 118
  // and the next one 168. The cast can cut off high bits, but writeStoredTotals refuses such a
  // region before writing it.
  uint32_t place(uint64_t size) { return uint32_t(std::exchange(length_, length_ + size)); }
  template <class Record>
  uint32_t place(const SpillRecordArray<Record>& records) {
    return place(uint64_t(records.size()) * sizeof(Record));
  }

  // In memory a name's offset counts from the texts, in the region from the beginning of the
  // names. The size of the names is therefore added: with 3 names of 8 bytes, offset 5 is stored
  // as 29. The level itself stays unchanged.
  static ErrorCode writeLevel(StoredLevel& level, QMFileBase& file) {
    if (auto e = level.subtotals.Write(file)) return e;
    if (auto e = level.ranges.Write(file)) return e;
    if (auto e = level.hierarchy.Write(file)) return e;
    for (uint32_t i = 0; i < level.names.size(); ++i) {
      SpilledName name = level.names[i];
      name.offset += level.names.size() * uint32_t(sizeof name);
      if (auto e = file.Write(&name, sizeof name)) return e;
    }
    return level.nameTexts.WriteTo(file);
  }

  const StoredLevels& levels_;
  StoredGrids& grids_;
  RegionHeader region_;
  std::vector<LevelHeader> headers_;
  uint64_t length_ = 0;
};

// ---- Reading

class RegionReader {
 public:
  RegionReader(QMFileBase& file, uint64_t start, uint32_t length)
      : file_(file), start_(start), length_(length) {}

  // Must come before readLevel and readGrids, which rely on the headers. Version and size are read
  // first, as only they tell how much more there is; then the header is read again from its
  // beginning.
  ErrorCode readHeaders(size_t levelCount) {
    RegionHeader& region = region_;
    if (auto e = seek(0, sizeof region.version + sizeof region.size)) return e;
    if (auto e = file_.ReadAll(&region, sizeof region.version + sizeof region.size)) return e;
    if (region.version != RegionHeader::kVersion && region.version != RegionHeader::kOlderVersion)
      return QMSetError(error::unsupportedTotalsVersion);
    const uint16_t size = region.size;
    if (auto e = readHeader(region, 0, size, RegionHeader::kOldestSize, RegionHeader::kSize)) return e;
    if (region.levelCount != levelCount || region.mustBeZero[0] || region.mustBeZero[1]) return damaged();
    // Here the size is that of the oldest header, where the reserved words hold the places of
    // index and grids.
    if (size <= offsetof(RegionHeader, gridIndex)) {
      region.gridIndex = region.reserved[0];
      region.grids = region.reserved[1];
      region.gridVersion = kOldestGridVersion;
    }

    headers_.resize(levelCount);
    // Goes on by the stored sizes and not by those of the structs, so that longer headers are
    // stepped over and shorter ones do not shift the next. The sum cannot overflow, since
    // readLevelHeader has checked that each header lies within the region.
    uint32_t at = size;
    for (LevelHeader& header : headers_) {
      if (auto e = readLevelHeader(header, at)) return QMSetError(error::levelHeaderNotRead, e);
      at += header.size;
    }
    return 0;
  }

  // Expects an empty level. Subtotals, hierarchy and names share one count, that of the subtotals;
  // only ranges have their own. What the values say is not checked here but in isSound.
  ErrorCode readLevel(size_t number, StoredLevel& level) {
    const LevelHeader& header = headers_[number];
    if (auto e = read(level.subtotals, header.subtotalCount, header.subtotals)) return e;
    if (header.ranges != kNoOffset)
      if (auto e = read(level.ranges, header.rangeCount, header.ranges)) return e;
    if (header.hierarchy != kNoOffset)
      if (auto e = read(level.hierarchy, header.subtotalCount, header.hierarchy)) return e;
    // Levels count from 0, the report itself, so 1 is the outermost level of groups.
    if (header.names != kNoOffset && number == 1)
      if (auto e = readNames(header, level)) return e;
    if (auto e = seek(header.summaries, header.summaryLength)) return e;
    return level.summaries.ReadFrom(file_, header.summaryLength);
  }

  // The index is one list for all levels, and each entry goes back to the level it names. The
  // caller must have sized grids.levels beforehand; an entry for a level beyond them counts as
  // damage.
  ErrorCode readGrids(StoredGrids& grids) {
    if (!region_.gridCount) return 0;
    SpillRecordArray<SpilledGrid> index;
    if (region_.gridRecordSize != sizeof(SpilledGrid)) return damaged();
    if (auto e = read(index, region_.gridCount, region_.gridIndex))
      return QMSetError(error::gridIndexNotRead, e);
    for (uint32_t i = 0; i < index.size(); ++i) {
      if (index[i].level >= grids.levels.size()) return damaged();
      if (auto e = grids.levels[index[i].level].Append(index[i])) return e;
    }
    grids.version = region_.gridVersion;
    if (auto e = seek(region_.grids, region_.gridLength)) return e;
    return grids.bytes.ReadFrom(file_, region_.gridLength);
  }

 private:
  static ErrorCode damaged() { return QMSetError(error::notSupported); }

  // Goes to a part of the region, if that has so many bytes there.
  ErrorCode seek(uint32_t offset, uint64_t size) {
    // The offset is compared first, so that the subtraction cannot wrap round; adding offset and
    // size could. An empty part at the very end of the region passes.
    if (offset > length_ || size > length_ - offset) return damaged();
    return file_.Seek(int64_t(start_ + offset));
  }

  // Reads no more than the struct has room for, and leaves the rest of a longer header alone. A
  // shorter one fills only the first fields, so the header must come with its defaults.
  template <class Header>
  ErrorCode readHeader(Header& header, uint32_t at, uint32_t size, uint32_t oldestSize, uint32_t ownSize) {
    if (size < oldestSize) return damaged();
    if (auto e = seek(at, size)) return e;
    return file_.ReadAll(&header, std::min(size, ownSize));
  }

  ErrorCode readLevelHeader(LevelHeader& header, uint32_t at) {
    if (auto e = seek(at, sizeof header.size)) return e;
    if (auto e = file_.ReadAll(&header.size, sizeof header.size)) return e;
    const uint32_t size = header.size;
    if (auto e = readHeader(header, at, size, LevelHeader::kOldestSize, LevelHeader::kSize)) return e;
    // Records are read straight into arrays of the structs, so any other record size would shift
    // all of them after the first.
    const bool known =
        header.subtotalSize == sizeof(SpilledSubtotal) && header.rangeSize == sizeof(SpilledRange);
    return known ? ErrorCode() : damaged();
  }

  template <class Record>
  ErrorCode read(SpillRecordArray<Record>& records, uint32_t count, uint32_t offset) {
    // The product needs 64 bits: 2^28 records of 16 bytes would come to 0 in 32 bits and pass the
    // check. The count is held against the region before Read gets it.
    if (auto e = seek(offset, uint64_t(count) * sizeof(Record))) return e;
    return records.Read(file_, count);
  }

  // Undoes the shift made by writeLevel. The length of the texts is not stored, so it is taken
  // from the text that ends last. With 3 names the texts begin at 24; a name at 29 with length 6
  // gives end 35, so 11 bytes are read and the name's offset becomes 5.
  ErrorCode readNames(const LevelHeader& header, StoredLevel& level) {
    SpillRecordArray<SpilledName> stored;
    if (auto e = read(stored, header.subtotalCount, header.names)) return e;
    const uint32_t texts = stored.size() * uint32_t(sizeof(SpilledName));
    uint64_t end = texts;
    for (uint32_t i = 0; i < stored.size(); ++i) {
      const SpilledName name = stored[i];
      // A text that began within the names would make the subtraction below wrap round. Names
      // without a text are exempt, as their offset is replaced by 0.
      if (name.length && name.offset < texts) return damaged();
      if (name.length) end = std::max(end, uint64_t(name.offset) + name.length);
      if (auto e = level.names.Append({name.length ? name.offset - texts : 0, name.length})) return e;
    }
    level.names.Trim();
    if (auto e = seek(header.names, end)) return e;  // only to check that all texts lie within the region
    if (auto e = seek(header.names + texts, 0)) return e;
    return level.nameTexts.ReadFrom(file_, uint32_t(end) - texts);
  }

  QMFileBase& file_;
  uint64_t start_;
  uint32_t length_;
  RegionHeader region_;
  std::vector<LevelHeader> headers_;
};

// ---- Checking what was read

bool hasSoundRanges(const StoredLevel& level) {
  // The first range that no subtotal has claimed yet. Each subtotal with ranges must begin exactly
  // there, so that ranges are neither shared nor skipped between subtotals.
  uint32_t next = 0;
  for (uint32_t i = 0; i < level.subtotals.size(); ++i) {
    const SpilledSubtotal& subtotal = level.subtotals[i];
    if (!(subtotal.position & SpilledSubtotal::kHasRanges)) continue;
    const uint32_t last = subtotal.summaries;
    if ((subtotal.position & ~SpilledSubtotal::kFlags) != next || last < next || last >= level.ranges.size())
      return false;
    // Ranges must join without gaps in the sorted order. From index 10, counts of 3 and 2 need
    // ranges at 10 and 13 and reach 15, enough for up to 5 records. Sums are kept in 64 bits so
    // that damaged counts cannot wrap round.
    uint64_t sortedIndex = subtotal.firstSortedIndex;
    for (; next <= last; ++next) {
      if (level.ranges[next].firstSortedIndex != sortedIndex || !level.ranges[next].count) return false;
      sortedIndex += level.ranges[next].count;
    }
    if (sortedIndex - subtotal.firstSortedIndex < subtotal.recordCount) return false;
  }
  return true;
}

// A level's subtotals follow each other, and each lies within one of the level around it.
bool partsLevel(const StoredLevel& level, const StoredLevel& outer) {
  // The sorted index up to which the inner subtotals have come. If the outer ones end at 5 and 8,
  // inner counts 3, 2, 3 fit, but 3, 3, 2 reach 6 at the first end and fail. Subtotals without
  // records are refused.
  uint64_t reached = 0;
  uint32_t next = 0;
  for (uint32_t i = 0; i < outer.subtotals.size(); ++i) {
    const SpilledSubtotal& around = outer.subtotals[i];
    const uint64_t end = uint64_t(around.firstSortedIndex) + around.recordCount;
    for (; reached < end && next < level.subtotals.size(); ++next) {
      const SpilledSubtotal& subtotal = level.subtotals[next];
      if (subtotal.firstSortedIndex != reached || !subtotal.recordCount) return false;
      reached += subtotal.recordCount;
    }
    if (reached != end) return false;
  }
  // Subtotals left over would lie beyond the last one of the outer level.
  return next == level.subtotals.size();
}

// Either no subtotal has summaries, or the summaries follow each other as the subtotals do.
bool hasSoundSummaries(const StoredLevel& level) {
  // The first subtotal decides for the whole level. Equal offsets are allowed, falling ones are
  // not.
  const bool none = level.subtotals.size() && summariesOf(level, 0) == kNoOffset;
  uint32_t before = 0;
  for (uint32_t i = 0; i < level.subtotals.size(); ++i) {
    const uint32_t offset = summariesOf(level, i);
    if (none ? offset != kNoOffset : offset < before || offset > level.summaries.GetLength()) return false;
    before = offset;
  }
  return true;
}

// Whether the stored grids follow each other, in the region and in the report.
bool areSound(const StoredGrids& grids) {
  // Within a level offsets must rise strictly, whereas the sorted index may repeat, as several
  // grids can begin at the same record.
  for (const auto& level : grids.levels)
    for (uint32_t i = 0; i < level.size(); ++i)
      if (level[i].offset > grids.bytes.GetLength() ||
          (i && (level[i].offset <= level[i - 1].offset ||
                 level[i].firstSortedIndex < level[i - 1].firstSortedIndex)))
        return false;
  return true;
}

// Goes from the report inwards, so that each level is held against one that has already passed.
// The report must be a single subtotal that begins at sorted index 0.
bool isSound(const StoredLevels& levels) {
  const StoredLevel* outer = nullptr;
  for (const StoredLevel* level : levels) {
    const bool parts = outer ? partsLevel(*level, *outer)
                             : level->subtotals.size() == 1 && !level->subtotals[0].firstSortedIndex;
    // The order matters: hasSoundSummaries looks up ranges by the indices in the subtotals, and
    // only hasSoundRanges makes sure that these exist.
    if (!parts || !hasSoundRanges(*level) || !hasSoundSummaries(*level)) return false;
    outer = level;
  }
  return true;
}

}  // namespace

// A subtotal with ranges uses its own field for the index of its last range, so the offset is
// taken from that range. The index is not checked here.
uint32_t summariesOf(const StoredLevel& level, uint32_t subtotal) {
  const SpilledSubtotal& record = level.subtotals[subtotal];
  return record.position & SpilledSubtotal::kHasRanges ? level.ranges[record.summaries].summaries
                                                       : record.summaries;
}

ErrorCode writeStoredTotals(QMFileBase& file, const StoredLevels& levels, StoredGrids& grids,
                            uint32_t& length) {
  RegionWriter writer(levels, grids);
  // Tested before anything is written, so a refusal leaves the file as it was. It also keeps every
  // real offset different from kNoOffset.
  if (writer.length() >= kNoOffset) return QMSetError(error::notSupported);
  QMFileBuffer buffer(file);
  if (auto e = writer.write(buffer)) return e;
  length = uint32_t(writer.length());
  // Flushed explicitly so that a failure to write the buffered rest reaches the caller.
  return buffer.Flush();
}

ErrorCode readStoredTotals(QMFileBase& file, uint64_t start, uint32_t length, const StoredLevels& levels,
                           StoredGrids& grids) {
  uint64_t end;
  if (auto e = file.GetLength(end)) return QMSetError(error::totalsNotCopiedFromStream, e);
  // Comparing start first keeps end - start from wrapping round.
  if (start > end || length > end - start)
    return QMSetError(error::totalsNotCopiedFromStream, QMSetError(error::endOfFile));
  RegionReader reader(file, start, length);
  if (auto e = reader.readHeaders(levels.size())) return QMSetError(error::totalsHeaderNotRead, e);
  for (size_t i = 0; i < levels.size(); ++i)
    if (auto e = reader.readLevel(i, *levels[i])) return QMSetError(error::totalsLevelNotRead, e);
  if (auto e = reader.readGrids(grids)) return QMSetError(error::gridsNotLoaded, e);
  // Soundness can be judged only once all levels are there, since each is compared with its
  // neighbour. After a failure the levels still hold what was read and must not be used.
  return isSound(levels) && areSound(grids) ? ErrorCode() : QMSetError(error::storedTotalsNotRead);
}

}  // namespace vr
