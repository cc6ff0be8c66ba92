/*
 * Writes a storage and everything below it as a compound file, from front to back. Writer's
 * constructor turns the directory into a row of records, plan() gives each piece its place, and
 * write() puts out header, large streams, small streams, directory, mini FAT, FAT and DIFAT. The
 * order and the rounding in plan(), write() and places() must agree, or starts and chains point to
 * the wrong sectors. Layout and Output count as if the sector that belongs to nobody did not
 * exist, and add it when a sector number or a place in the file is needed.
 */
#include "platform/storage/compound_file.h"
#include "platform/storage/storage.h"

namespace vr {
namespace {

constexpr uint64_t kLocked = 0x7FFFFF00;  // from here to 2 GB other programs lock bytes
constexpr uint32_t kLargeSector = 4096;
constexpr uint32_t kFatInHeader = std::extent_v<decltype(CompoundHeader::fat)>;  // sectors
// The start of the large sector around kLocked: 0x7FFFF000.
constexpr uint64_t kNobodysSector = kLocked / kLargeSector * kLargeSector;

// Rounds up: 513 bytes take 2 units of 512, and 0 bytes take none.
uint64_t inUnits(uint64_t size, uint64_t unit) {
  return (size + unit - 1) / unit;
}

// Where everything lies: one piece after the other, each from the start of a sector. Positions leave out the
// sector that belongs to nobody; placeOf() adds it.
struct Layout {
  uint32_t sector;  // The size of a sector.
  uint64_t next;    // the next free sector; the header does not count
  uint32_t fatSectors = 0, difatSectors = 0;
  std::vector<uint64_t> chains;  // their lengths in sectors, in order

  explicit Layout(uint32_t sector) : sector(sector), next(0) {}
  bool isLarge() const { return sector == kLargeSector; }

  uint64_t add(uint64_t size) {  // answers the first sector
    uint64_t first = next, count = inUnits(size, sector);
    // An empty piece has no sector and so no chain. The number answered for it is that of the next
    // piece, so callers must put EndOfChain in its place.
    if (count) chains.push_back(count);
    next += count;
    return first;
  }
  uint64_t placeOf(uint64_t position) const {
    return position + (isLarge() && position >= kNobodysSector ? sector : 0);
  }
  // The 1 stands for the header. In a large layout, index 0x7FFFD is still sector 0x7FFFD, but
  // index 0x7FFFE would fall on nobody's sector and becomes sector 0x7FFFF.
  uint32_t sectorAt(uint64_t index) const { return uint32_t(placeOf((index + 1) * sector) / sector - 1); }

  // The FAT also counts the sectors in which it lies itself, so its size is settled by trying.
  void addFat() {
    // Both counts start at 0 and can only grow from round to round. With 1020 sectors of 512 bytes
    // before it, the FAT first seems to need 8 sectors; these make 1028, which need 9, and with
    // 1029 it stays at 9.
    for (;;) {
      uint64_t all = uint64_t(sectorAt(next + fatSectors + difatSectors - 1)) + 1;
      uint64_t fat = inUnits(all, sector / 4);
      uint64_t difat = fat > kFatInHeader ? inUnits(fat - kFatInHeader, sector / 4 - 1) : 0;
      if (all > MaxSector) fail(STG_E_MEDIUMFULL);
      if (fat == fatSectors && difat == difatSectors) return;
      fatSectors = uint32_t(fat);
      difatSectors = uint32_t(difat);
    }
  }
  uint64_t size() const { return placeOf((next + fatSectors + difatSectors + 1) * sector); }
};

// Writes one piece after the other through one buffer. Zeros become holes in the file.
class Output {
 public:
  // Sets the full size first, because zeros at the end are not written. Parts that flush() leaves
  // out keep what the file has there after this call, so that must be zeros.
  Output(DataFile& to, const Layout& layout) : to_(to), layout_(layout) { to.setSize(layout.size()); }

  template <class Fill>
  void add(uint64_t size, Fill fill) {  // fill(where to, position in the piece, size) for each part
    for (uint64_t at = 0; at < size;) {
      // Makes room before part is computed; with a full buffer part would be 0 and the loop would
      // not advance.
      if (used_ == sizeof buffer_) flush();
      size_t part = size_t(std::min<uint64_t>(size - at, sizeof buffer_ - used_));
      fill(buffer_ + used_, at, part);
      used_ += part;
      at += part;
    }
  }
  void add(const void* bytes, size_t size) {
    add(size,
        [&](char* to, uint64_t at, size_t part) { memcpy(to, static_cast<const char*>(bytes) + at, part); });
  }
  void add(uint32_t number) { add(&number, sizeof number); }
  void fillUp(uint32_t unit, char with = 0) {
    // Measured from the start of the file, which also suits the pieces of 64 bytes, since the mini
    // stream starts at a sector. After 1000 bytes, a unit of 512 asks for 24 more.
    uint64_t end = inUnits(position_ + used_, unit) * unit;
    add(end - position_ - used_, [&](char* to, uint64_t, size_t part) { memset(to, with, part); });
  }
  void flush() {
    bool isHole = isZero(buffer_, used_);
    // How much of the buffer lies before nobody's sector. A full buffer at 0x7FFF0000 is parted
    // after 0xF000 bytes, and the last 0x1000 go to 0x80000000 in a large layout. In a small one
    // placeOf() adds nothing, so both parts stay together.
    size_t before =
        position_ < kNobodysSector ? size_t(std::min<uint64_t>(used_, kNobodysSector - position_)) : 0;
    if (!isHole && before) to_.write(layout_.placeOf(position_), buffer_, before);
    if (!isHole && before < used_)
      to_.write(layout_.placeOf(position_ + before), buffer_ + before, used_ - before);
    position_ += used_;
    used_ = 0;
  }

 private:
  DataFile& to_;
  const Layout& layout_;
  uint64_t position_ = 0;
  size_t used_ = 0;
  char buffer_[0x10000];
};

class Writer {
 public:
  Writer(const Directory& directory, Directory::Id storage) : directory_(directory) {
    addRecord(storage);
    records_[0].type = RootRecord;
    setName(records_[0], u"Root Entry");
    // ids_ grows while the loop runs, so it goes by index until no storage is left to open. As
    // tree() does not sort, elements() must answer in the order that the directory's trees need.
    for (uint32_t i = 0; i < ids_.size(); ++i) {  // the elements of a storage follow each other
      if (directory_[ids_[i]].content) continue;
      uint32_t first = uint32_t(ids_.size());
      for (Directory::Id element : directory_.elements(ids_[i])) addRecord(element);
      records_[i].first = tree(first, uint32_t(ids_.size()));
    }
  }

  std::vector<WrittenStream> write(DataFile& to) {
    Layout layout = plan(512);
    // Planning again is enough, because plan() sets all starts and the root's size anew.
    if (layout.size() > kLocked) layout = plan(kLargeSector);
    // Output holds its buffer of 64 KB within itself, which on the heap takes no room from the
    // stack.
    auto output = std::make_unique<Output>(to, layout);
    writeHeader(*output, layout);
    // plan() places the large streams before the small ones, so they must come out in two passes,
    // each in the order of the records.
    for (bool large : {true, false}) {  // The small streams form the mini stream.
      for (uint32_t i = 0; i < ids_.size(); ++i) {
        if (!isStream(i) || isLarge(i) != large) continue;
        const Content& content = *directory_[ids_[i]].content;
        output->add(content.size(), [&](char* to, uint64_t at, size_t part) { content.read(at, to, part); });
        output->fillUp(large ? layout.sector : kMiniSector);
      }
    }
    output->fillUp(layout.sector);
    output->add(records_.data(), records_.size() * sizeof(DirectoryRecord));
    // Fills the directory's last sector with records of type 0 that lead nowhere. Five records in
    // sectors of 512 bytes are followed by three of these.
    DirectoryRecord unused{};
    unused.left = unused.right = unused.first = kNoRecord;
    for (size_t i = records_.size(); i % (layout.sector / sizeof unused); ++i)
      output->add(&unused, sizeof unused);
    writeMiniFat(*output, layout);
    writeFat(*output, layout);
    // Output does not flush when it is destroyed; without this call the last part would be
    // missing.
    output->flush();
    return places(layout);
  }

 private:
  bool isStream(uint32_t i) const { return records_[i].type == StreamRecord; }
  // The root is not a stream, so it does not count as large even when the mini stream has made its
  // size 4096 or more.
  bool isLarge(uint32_t i) const { return isStream(i) && records_[i].size >= kSmallestChain; }

  static void setName(DirectoryRecord& record, std::u16string_view name) {
    std::copy(name.begin(), name.end(), record.name);
    // Two bytes for each character and for the closing 0: "Root Entry" gives 22. A name may have
    // at most 31 characters.
    record.nameBytes = uint16_t(2 * name.size() + 2);
  }

  void addRecord(Directory::Id id) {
    const Directory::Entry& entry = directory_[id];
    DirectoryRecord record{};
    setName(record, entry.name);
    record.type = entry.content ? StreamRecord : StorageRecord;
    record.colour = 1;
    // Zero would be a link to the root record.
    record.left = record.right = record.first = kNoRecord;
    record.clsid = entry.clsid;
    record.stateBits = entry.stateBits;
    record.created = entry.created;
    record.modified = entry.modified;
    record.size = entry.content ? entry.content->size() : 0;
    records_.push_back(record);
    ids_.push_back(id);
  }

  // Halving a sorted row gives a tree whose levels are all full but the last. The nodes of that one are red,
  // so every way down meets as many black ones.
  uint32_t tree(uint32_t first, uint32_t end) {
    // Counts the levels that can be full: 5 elements fill 2, as 3 fit into two levels and 7 would
    // be needed for three. Then the middle one and the two below it are black, and the remaining
    // two are red.
    uint32_t fullLevels = 0;
    while ((uint64_t(2) << fullLevels) - 1 <= end - first) ++fullLevels;
    return subtree(first, end, fullLevels);
  }
  uint32_t subtree(uint32_t first, uint32_t end, uint32_t blackLevels) {
    if (first == end) return kNoRecord;
    uint32_t middle = first + (end - first) / 2;
    records_[middle].colour = blackLevels > 0;
    records_[middle].left = subtree(first, middle, blackLevels ? blackLevels - 1 : 0);
    records_[middle].right = subtree(middle + 1, end, blackLevels ? blackLevels - 1 : 0);
    return middle;
  }

  Layout plan(uint32_t sector) {
    Layout layout(sector);
    uint64_t pieces = 0;
    for (uint32_t i = 0; i < records_.size(); ++i) {
      // add() answers an index of the layout, sectorAt() makes it the number that the file uses.
      if (isLarge(i)) records_[i].start = layout.sectorAt(layout.add(records_[i].size));
    }
    for (uint32_t i = 0; i < records_.size(); ++i) {
      if (!isStream(i) || isLarge(i)) continue;
      // For a small stream start counts pieces of the mini stream, not sectors. Empty streams come
      // here too and take no piece.
      records_[i].start = records_[i].size ? uint32_t(pieces) : EndOfChain;
      pieces += inUnits(records_[i].size, kMiniSector);
    }
    if (pieces > MaxSector) fail(STG_E_MEDIUMFULL);
    records_[0].size = pieces * kMiniSector;
    miniStart_ = layout.add(records_[0].size);
    records_[0].start = pieces ? layout.sectorAt(miniStart_) : EndOfChain;
    directoryStart_ = layout.add(records_.size() * sizeof(DirectoryRecord));
    miniFatStart_ = layout.add(pieces * 4);
    // Must come last, as the FAT has to cover all pieces added before it.
    layout.addFat();
    return layout;
  }

  void writeHeader(Output& output, const Layout& layout) {
    CompoundHeader header{};
    header.signature = kCompoundSignature;
    header.minorVersion = 0x3E;  // the usual one; readers need not look at it
    header.version = layout.isLarge() ? 4 : 3;
    header.byteOrder = 0xFFFE;
    header.sectorShift = layout.isLarge() ? 12 : 9;
    header.miniShift = 6;
    // The mini FAT directly follows the directory, so the distance between their starts is the
    // directory's length. In the same way the mini FAT ends at layout.next.
    header.directorySectors = layout.isLarge() ? uint32_t(miniFatStart_ - directoryStart_) : 0;
    header.fatSectors = layout.fatSectors;
    header.directoryStart = layout.sectorAt(directoryStart_);
    header.smallestChain = kSmallestChain;
    header.miniFatSectors = uint32_t(layout.next - miniFatStart_);
    header.miniFatStart = header.miniFatSectors ? layout.sectorAt(miniFatStart_) : EndOfChain;
    header.difatSectors = layout.difatSectors;
    header.difatStart = header.difatSectors ? layout.sectorAt(layout.next + layout.fatSectors) : EndOfChain;
    for (uint32_t i = 0; i < std::size(header.fat); ++i)
      header.fat[i] = i < layout.fatSectors ? layout.sectorAt(layout.next + i) : FreeSector;
    output.add(&header, sizeof header);
    output.fillUp(layout.sector);
  }

  void writeMiniFat(Output& output, const Layout& layout) {
    for (uint32_t i = 0; i < records_.size(); ++i) {
      if (!isStream(i) || isLarge(i) || !records_[i].size) continue;
      uint32_t end = records_[i].start + uint32_t(inUnits(records_[i].size, kMiniSector));
      // The pieces of a stream follow each other, so each entry names the next piece. A stream of
      // 130 bytes that starts at piece 5 gives 6, 7 and EndOfChain. Going through the records as
      // plan() does puts each entry at the index of its piece.
      for (uint32_t piece = records_[i].start + 1; piece < end; ++piece) output.add(piece);
      output.add(EndOfChain);
    }
    output.fillUp(layout.sector, char(0xFF));  // with FreeSector
  }

  void writeFat(Output& output, const Layout& layout) {
    uint64_t sector = 0;  // Counts the sectors of the layout.
    auto add = [&](uint32_t next) {
      // The sector that belongs to nobody has an entry, too.
      if (layout.isLarge() && (sector + 1) * layout.sector == kNobodysSector) output.add(EndOfChain);
      output.add(next);
      ++sector;
    };
    for (uint64_t count : layout.chains) {
      // add() moves sector on, so last must be fixed before the loop. chains holds no zeros, so
      // each chain has at least its end.
      uint64_t last = sector + count - 1;
      while (sector < last) add(layout.sectorAt(sector + 1));
      add(EndOfChain);
    }
    for (uint32_t i = 0; i < layout.fatSectors; ++i) add(FatSector);
    for (uint32_t i = 0; i < layout.difatSectors; ++i) add(DifatSector);
    output.fillUp(layout.sector, char(0xFF));
    // Continues behind the 109 numbers in the header. With 300 FAT sectors and 512 bytes a sector,
    // 191 are left: the first DIFAT sector takes 127, the second 64 and then 63 times FreeSector.
    // The last number of each leads on.
    for (uint32_t i = 0, fat = kFatInHeader; i < layout.difatSectors; ++i) {
      for (uint32_t last = fat + layout.sector / 4 - 1; fat < last; ++fat)
        output.add(fat < layout.fatSectors ? layout.sectorAt(layout.next + fat) : FreeSector);
      bool more = i + 1 < layout.difatSectors;
      output.add(more ? layout.sectorAt(layout.next + layout.fatSectors + i + 1) : EndOfChain);
    }
  }

  // The streams lie one after the other, as write() puts them. Nobody's sector may part one of them.
  std::vector<WrittenStream> places(const Layout& layout) const {
    std::vector<WrittenStream> result;
    // Two positions run side by side, one through the large streams from behind the header, one
    // through the mini stream.
    uint64_t large = layout.sector, small = (miniStart_ + 1) * layout.sector;
    for (uint32_t i = 0; i < records_.size(); ++i) {
      if (!isStream(i)) continue;
      uint64_t& at = isLarge(i) ? large : small;
      uint64_t size = records_[i].size;
      Runs runs;
      if (size) addToRuns(runs, 0, layout.placeOf(at));
      // A stream that crosses nobody's sector gets a second run, which starts where the first has
      // to stop. One that begins exactly there needs none, as placeOf() has already moved it.
      if (at < kNobodysSector && at + size > kNobodysSector)
        addToRuns(runs, kNobodysSector - at, layout.placeOf(kNobodysSector));
      result.push_back({directory_[ids_[i]].content, std::move(runs)});
      // Rounds up as fillUp() does in write(): after 5000 bytes the next large stream begins 5120
      // further on with sectors of 512.
      at += inUnits(size, isLarge(i) ? layout.sector : kMiniSector) *
            (isLarge(i) ? layout.sector : kMiniSector);
    }
    return result;
  }

  const Directory& directory_;
  std::vector<Directory::Id> ids_;  // in the order of the records
  std::vector<DirectoryRecord> records_;
  uint64_t miniStart_ = 0, directoryStart_ = 0, miniFatStart_ = 0;
};

}  // namespace

std::vector<WrittenStream> writeCompoundFile(const Directory& directory, Directory::Id storage,
                                             DataFile& to) {
  return Writer(directory, storage).write(to);
}

}  // namespace vr
