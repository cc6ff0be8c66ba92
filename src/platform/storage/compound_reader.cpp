/*
 * Reads a compound file into a Directory whose streams refer to their places in the file. The
 * steps of Reader::read() depend on each other: the header gives the sector size, the FAT is
 * needed to follow the chain of the directory, and the root record leads to the mini stream, in
 * which the small streams lie. A sector or piece can be taken once across all these steps, so
 * chains that loop or share sectors end in STG_E_DOCFILECORRUPT.
 */
#include "platform/base/text.h"
#include "platform/storage/compound_file.h"
#include "platform/storage/storage.h"

namespace vr {
namespace {

constexpr uint64_t kToItsEnd = UINT64_MAX;

// Sectors or pieces of the mini stream. Whoever reads one takes it, so loops and crossed chains show.
struct Chains {
  std::vector<uint32_t> next;
  std::vector<bool> taken;
  uint32_t unit;

  void take(uint32_t sector) {
    // The special values lie beyond taken, which has at most MaxSector elements. So a chain that
    // ends before its size is reached fails here as well.
    if (sector >= taken.size() || taken[sector]) fail(STG_E_DOCFILECORRUPT);
    taken[sector] = true;
  }
  // Calls use(position in the chain, sector) for each sector of a chain that must hold size bytes. What
  // follows is nobody's business: writers may reserve more than they use.
  template <class Use>
  void follow(uint32_t sector, uint64_t size, Use use) {
    for (uint64_t at = 0; at < size; at += unit) {
      if (size == kToItsEnd && sector == EndOfChain) return;
      take(sector);
      use(at, sector);
      // The FAT may be too short to cover the whole file. A sector without an entry leads to
      // FreeSector, which the next take() refuses.
      sector = sector < next.size() ? next[sector] : FreeSector;
    }
  }
};

class Reader {
 public:
  Reader(std::shared_ptr<DataFile> file, const std::shared_ptr<Scratch>& scratch)
      : file_(std::move(file)), scratch_(scratch), size_(file_->size()) {}

  Directory read() {
    readHeader();
    readFat();
    readRecords();
    readMiniStream();
    return directory();
  }

 private:
  // The file's last sector may be cut short, behind the bytes that are needed of it.
  uint64_t placeOf(uint32_t sector, uint64_t needed = kToItsEnd) const {
    uint64_t place = (uint64_t(sector) + 1) * sectors_.unit;
    if (place + std::min<uint64_t>(needed, sectors_.unit) > size_) fail(STG_E_DOCFILECORRUPT);
    return place;
  }

  void readHeader() {
    if (size_ < sizeof header_) fail(STG_E_INVALIDHEADER);
    file_->read(0, &header_, sizeof header_);
    bool known = header_.signature == kCompoundSignature && header_.byteOrder == 0xFFFE &&
                 (header_.version == 3 || header_.version == 4) &&
                 (header_.sectorShift == 9 || header_.sectorShift == 12) && header_.miniShift == 6 &&
                 header_.smallestChain == kSmallestChain;
    if (!known) fail(STG_E_INVALIDHEADER);
    sectors_.unit = 1u << header_.sectorShift;
    // A last sector that is cut short counts, the header does not: 1300 bytes in units of 512 make
    // 3 units and so 2 sectors.
    uint64_t count = (size_ + sectors_.unit - 1) / sectors_.unit;
    sectors_.taken.resize(size_t(std::min<uint64_t>(count ? count - 1 : 0, MaxSector)));
  }

  void readFat() {
    uint32_t perSector = sectors_.unit / 4;
    // FAT sectors are sectors of the file, so a larger number cannot be true. The check also
    // bounds the table that is allocated below.
    if (header_.fatSectors > sectors_.taken.size()) fail(STG_E_INVALIDHEADER);
    Runs runs;
    uint32_t known = 0;
    auto add = [&](uint32_t sector) {
      sectors_.take(sector);
      addToRuns(runs, uint64_t(known++) * sectors_.unit, placeOf(sector));
    };
    while (known < std::min<uint32_t>(header_.fatSectors, std::size(header_.fat))) add(header_.fat[known]);
    std::vector<uint32_t> difat(perSector);
    // The last number of a DIFAT sector leads to the next one. With 200 FAT sectors of 512 bytes,
    // the header names 109 and the first DIFAT sector the other 91, out of the 127 it has room
    // for. The count ends the loop, not a marker.
    for (uint32_t sector = header_.difatStart; known < header_.fatSectors; sector = difat.back()) {
      sectors_.take(sector);
      readAll({{0, placeOf(sector)}}, difat);
      for (uint32_t i = 0; i + 1 < perSector && known < header_.fatSectors; ++i) add(difat[i]);
    }
    sectors_.next.resize(size_t(known) * perSector);
    readAll(std::move(runs), sectors_.next);
  }

  template <class T>
  void readAll(Runs runs, std::vector<T>& to) {
    uint64_t size = to.size() * sizeof(T);
    Content(scratch_, file_, std::move(runs), size).read(0, to.data(), size);
  }

  template <class T>
  std::vector<T> readTable(uint32_t start) {
    Runs runs;
    uint64_t size = 0;
    // The table is as long as its chain, which is followed to its marker. Its last sector must be
    // complete, unlike a stream's, because placeOf() is asked for all of it.
    sectors_.follow(start, kToItsEnd, [&](uint64_t at, uint32_t sector) {
      addToRuns(runs, at, placeOf(sector));
      size = at + sectors_.unit;
    });
    std::vector<T> table(size_t(size / sizeof(T)));
    readAll(std::move(runs), table);
    return table;
  }

  void readRecords() {
    records_ = readTable<DirectoryRecord>(header_.directoryStart);
    if (records_.empty() || records_[0].type != RootRecord) fail(STG_E_DOCFILECORRUPT);
    if (header_.version == 3) {  // old writers left anything in the upper half
      for (DirectoryRecord& r : records_) r.size = uint32_t(r.size);
    }
  }

  Runs runsOf(uint32_t start, uint64_t size) {
    Runs runs;
    // For 5000 bytes in sectors of 512, the tenth sector starts at 4608 and needs only 392 bytes
    // to be in the file.
    sectors_.follow(start, size,
                    [&](uint64_t at, uint32_t sector) { addToRuns(runs, at, placeOf(sector, size - at)); });
    return runs;
  }

  void readMiniStream() {
    const DirectoryRecord& root = records_[0];
    miniSize_ = root.size;
    // Must come before the resizing below: a size that the file cannot hold fails here and so does
    // not decide how much is allocated.
    miniRuns_ = runsOf(root.start, miniSize_);
    pieces_.unit = kMiniSector;
    pieces_.taken.resize(size_t((miniSize_ + kMiniSector - 1) / kMiniSector));
    if (miniSize_) pieces_.next = readTable<uint32_t>(header_.miniFatStart);
  }

  Runs smallRunsOf(uint32_t start, uint64_t size) {
    Runs runs;
    pieces_.follow(start, size, [&](uint64_t at, uint32_t piece) {
      uint64_t inMini = uint64_t(piece) * kMiniSector;
      // Keeps inMini within the mini stream, so that there is a run to find. Sectors are multiples
      // of 64 bytes, so a piece does not straddle two of them and one place is enough for it.
      if (inMini + std::min<uint64_t>(kMiniSector, size - at) > miniSize_) fail(STG_E_DOCFILECORRUPT);
      const Run& run = *runAt(miniRuns_, inMini);
      addToRuns(runs, at, run.place + (inMini - run.start));
    });
    return runs;
  }

  Directory::Entry entryOf(const DirectoryRecord& r) {
    if (r.type != StorageRecord && r.type != StreamRecord) fail(STG_E_DOCFILECORRUPT);
    if (r.nameBytes > sizeof r.name || r.nameBytes < 4 || r.nameBytes % 2) fail(STG_E_DOCFILECORRUPT);
    // nameBytes counts the closing 0: 4 means one character, 64 means 31. An earlier 0 cuts the
    // name short.
    std::u16string_view name(r.name, r.nameBytes / 2 - 1);
    name = name.substr(0, name.find(u'\0'));
    if (name.empty()) fail(STG_E_DOCFILECORRUPT);
    Directory::Entry entry;
    entry.name = toUtf16(fromUtf16(name));  // half a character becomes what callers will see of it
    if (r.type == StorageRecord) {
      entry.clsid = r.clsid;
      entry.stateBits = r.stateBits;
      entry.created = r.created;
      entry.modified = r.modified;
    } else {
      // The size alone decides what start counts: 4095 bytes lie in pieces of the mini stream,
      // 4096 in sectors. For an empty stream start is not looked at.
      Runs runs = r.size < kSmallestChain ? smallRunsOf(r.start, r.size) : runsOf(r.start, r.size);
      entry.content = std::make_shared<Content>(scratch_, file_, std::move(runs), r.size);
    }
    return entry;
  }

  Directory directory() {
    Directory result;
    const DirectoryRecord& root = records_[0];
    result[Directory::kRoot].clsid = root.clsid;
    result[Directory::kRoot].stateBits = root.stateBits;
    result[Directory::kRoot].created = root.created;
    result[Directory::kRoot].modified = root.modified;

    std::vector<bool> seen(records_.size());
    seen[0] = true;
    // The records still to be visited, each with the storage it belongs to. With this list instead
    // of recursion, a tree that is one long row does not use up the call stack.
    std::vector<std::pair<uint32_t, Directory::Id>> waiting{{root.first, Directory::kRoot}};
    while (!waiting.empty()) {
      auto [id, storage] = waiting.back();
      waiting.pop_back();
      if (id == kNoRecord) continue;
      if (id >= records_.size() || seen[id]) fail(STG_E_DOCFILECORRUPT);
      seen[id] = true;
      const DirectoryRecord& r = records_[id];
      Directory::Id added = result.add(storage, entryOf(r));
      if (added == Directory::kNone) fail(STG_E_DOCFILECORRUPT);
      // left and right lead to elements of the same storage, first to those of the storage just
      // added.
      waiting.push_back({r.left, storage});
      waiting.push_back({r.right, storage});
      if (r.type == StorageRecord) waiting.push_back({r.first, added});
    }
    return result;
  }

  std::shared_ptr<DataFile> file_;
  // A reference, so the caller's pointer must outlive the Reader.
  const std::shared_ptr<Scratch>& scratch_;
  uint64_t size_;
  CompoundHeader header_;
  Chains sectors_, pieces_;
  std::vector<DirectoryRecord> records_;
  Runs miniRuns_;
  uint64_t miniSize_ = 0;
};

}  // namespace

Directory readCompoundFile(std::shared_ptr<DataFile> file, const std::shared_ptr<Scratch>& scratch) {
  return Reader(std::move(file), scratch).read();
}

}  // namespace vr
