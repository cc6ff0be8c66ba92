// A report with a data source for record sets, and files in memory to save them into.
//
//   record     presence bits, name (31 bytes), amount, note (20 bytes), filler, sequence number
//   formulas   presence bits, three times the sequence number, sequence number
//   memos      a text, a blob
#pragma once
#include "platform/storage/storage.h"
#include "report/definition/formatted_report.h"
#include "report/document/save_scope.h"
#include "report/saved/record_store.h"
#include "report/saved/saved_records.h"
#include "report/sources/data_source_base.h"
#include "support/test_report.h"

namespace vr::sample {

// Byte 0 is left for the presence bits, and the places in a record follow without a gap: 1 + 31 =
// 32, 32 + 8 = 40, 40 + 20 = 60. kTriple can use offset 1 and bit 0 again, as it lies in the
// formulas.
inline constexpr FieldPlace kName{1, 0, 31, FieldType::String}, kAmount{32, 1, 8, FieldType::Number},
    kNote{40, 2, 20, FieldType::String}, kTriple{1, 0, 4, FieldType::Int32s, true};
inline constexpr SavedRecordsShape kPlain{64}, kWithFormulas{64, 9}, kFull{64, 9, 2};

inline void put(RecordBytes& record, const FieldPlace& place, const void* value, size_t size) {
  place.setPresent(record.data(), true);
  std::memcpy(&record[place.offset], value, size);
}

// 7919 leaves 41 when divided by 101, so records 0 and 1 are "n0" and "n41". Names repeat after
// 101 numbers, which leaves ties for the next sort field.
inline std::string nameOf(uint32_t n) {
  return "n" + std::to_string(n * 7919 % 101);
}
inline std::string memoOf(uint32_t n) {  // three in a row are the same
  return std::string(n / 3 % 50, 'm') + std::to_string(n / 3);
}
// Blobs that are not empty begin with a zero byte, so treating one as a zero-terminated string
// would show. Number 5 has 7 bytes, number 40 just the two leading ones, and number 500 has
// 200,002.
inline std::string blobOf(uint32_t n) {
  return n % 5 ? "" : std::string("\0\xFF", 2) + std::string(n == 500 ? 200000 : n % 40, char(n));
}

// The record that was read as number n.
inline void fill(DSRecordStore& to, uint32_t n, const SavedRecordsShape& shape) {
  // The buffer is reused and readAll compares whole records, so absent fields, unused bytes and
  // the ends of strings must be zero.
  to.record.assign(shape.recordLength, {});
  put(to.record, kName, nameOf(n).c_str(), nameOf(n).size());
  const double amount = int(n * 31 % 17) - 8;
  if (n % 11) put(to.record, kAmount, &amount, sizeof amount);
  // The text has 13 characters, so the remainder reaches its end at most. At 0 the note is present
  // but empty.
  put(to.record, kNote, "a longer note", n % 14);
  to.SetSequenceNumber(n);
  to.formulas.assign(shape.formulaLength, {});
  const uint32_t triple = 3 * n;
  if (shape.formulaLength) put(to.formulas, kTriple, &triple, sizeof triple);
  to.memos.clear();
  if (!shape.memoFields) return;
  to.memos = {DSMemoValueBuffer(FieldType::PersistentMemo), DSMemoValueBuffer(FieldType::Blob)};
  // A number that is no multiple of three relies on the record appended before it: 4 takes "m1"
  // from 3. Records with memos must therefore be appended in the order of n, starting at a
  // multiple of three.
  to.memos[0].sameAsPrevious = n % 3;
  if (n % 3 == 0) to.memos[0].SetText(memoOf(n));
  to.memos[1].SetBlock(blobOf(n));
}

// Numbers go on from the record count, so calls can follow one another, and a record's contents
// depend on its position alone.
inline void append(SRSavedRecords& set, uint32_t count) {
  DSRecordStore record;
  while (count--) {
    fill(record, set.GetRecordCount(), set.GetShape());
    must(set.AppendRecord(record));
  }
}

// The sequence numbers in natural order. It throws unless every record is what was put in.
inline std::vector<uint32_t> readAll(SRSavedRecords& set) {
  std::vector<uint32_t> numbers;
  std::vector<bool> seen(set.GetRecordCount());
  DSRecordStore read, expected;
  for (uint32_t i = 0; i < set.GetRecordCount(); ++i) {
    must(set.ReadRecord(i, read, SRSavedRecords::AllParts, true));
    const uint32_t n = numbers.emplace_back(read.GetSequenceNumber());
    fill(expected, n, set.GetShape());
    for (DSMemoValueBuffer& memo : read.memos) must(memo.Load());
    // The memos are compared with memoOf and blobOf, since expected may hold just the mark that
    // its text repeats the one before.
    const bool memosEqual = read.memos.size() == set.GetShape().memoFields &&
                            (read.memos.empty() ||
                             (read.memos[0].GetText() == memoOf(n) && read.memos[1].GetBlock() == blobOf(n) &&
                              read.memos[1].type == FieldType::Blob));
    // at throws for a number beyond the count, and seen catches one that comes twice. With as many
    // reads as records, each number is thus found exactly once.
    if (seen.at(n) || read.record != expected.record || read.formulas != expected.formulas || !memosEqual)
      throw std::runtime_error("record " + std::to_string(n) + " differs");
    seen[n] = true;
  }
  return numbers;
}

class Source : public DSDataSourceBase {
 public:
  Source(RDFormattedReport& view, const DSDataSourceParameters& parameters)
      : DSDataSourceBase(view, parameters) {
    for (const FieldPlace* place : {&kNote, &kAmount, &kName}) records_.fields.push_back(*place);
  }
  const RecordLayout& layout(RecordKind kind) const override {
    return kind == RecordKind::Record ? records_ : DSDataSourceBase::layout(kind);
  }
  bool IsComplete() const override { return true; }
  ErrorCode ReadAllRecords(DSReadProgressListener*) override { return 0; }
  bool HasSavedData() const override { return true; }
  void DiscardSavedData() override {}
  ErrorCode LoadTSLV(QMTSLVStream&, bool) override { return 0; }

 private:
  RecordLayout records_;
};

inline void mustSucceed(HRESULT status) {
  if (failed(status)) throw std::runtime_error("a storage failed");
}
inline ComPtr<IStorage> newStorage() {
  ComPtr<IStorage> storage;
  mustSucceed(StgCreateInMemory(storage));
  return storage;
}

// Assigning a File shares its storage. copy() gives it one of its own, which later saves and sets
// that end do not touch.
struct File {
  std::string header;  // the records of the sets
  ComPtr<IStorage> storage;
  uint16_t format = CurrentFormat;

  File copy() const {
    File other{header, nullptr, format};
    std::string bytes;
    mustSucceed(StgBytes(*storage, bytes));
    mustSucceed(StgOpenInMemory(std::move(bytes), other.storage));
    return other;
  }
  std::vector<std::string> streams() const {
    std::vector<StorageStat> elements;
    mustSucceed(storage->Elements(elements));
    std::vector<std::string> names;
    for (auto& element : elements) names.push_back(element.name);
    std::ranges::sort(names);
    return names;
  }
};

enum class Saving { Move, Copy, InPlace };

struct Report : TestReport {
  Ref<RDFormattedReport> view = makeRef<RDFormattedReport>(definition());
  Source source{*view, DSDataSourceParameters(&document())};
  // Declared last and so destroyed first, while the source, the view and the document are still
  // there for the sets to use.
  std::vector<Ref<SRSavedRecords>> sets;

  Report() { document().rootStorage = newStorage(); }

  SRSavedRecords& add(const SavedRecordsShape& shape, SortFieldList order = {}) {
    // The reference is to the set and not to its place in the vector, so it stays valid when more
    // sets are added.
    SRSavedRecords& set = *sets.emplace_back(CreateSavedRecords(shape, source));
    set.SetSortFields(std::move(order), true);
    return set;
  }
  SRSavedRecords& addFinished(const SavedRecordsShape& shape, uint32_t count, SortFieldList order = {}) {
    SRSavedRecords& set = add(shape, std::move(order));
    append(set, count);
    must(set.FinishReading());
    return set;
  }

  // As a document does it: its storage is the new one while it writes, and afterwards only if it moves.
  ErrorCode saveInto(File& file, SaveScope& scope) {
    // The swap is undone below after a failure too. A set that fails stops the loop, and CloseAll
    // is then not reached.
    std::swap(document().rootStorage, file.storage);
    const ErrorCode failure = write(
        file.header,
        [&](QMTSLVStream& stream) {
          for (auto& set : sets)
            if (auto e = set->Save(stream, scope)) return e;
          return source.GetStreamTable()->CloseAll();
        },
        file.format);
    std::swap(document().rootStorage, file.storage);
    return failure;
  }
  File saveSets(uint16_t format = CurrentFormat, Saving how = Saving::Move) {
    File file{{}, document().rootStorage, format};
    if (how != Saving::InPlace) file.storage = newStorage();
    SaveScope scope;
    must(saveInto(file, scope));
    // The scope ends here without adopt, so the sets keep the streams in the document's old
    // storage.
    if (how == Saving::Copy) return file;
    document().rootStorage = file.storage;
    scope.adopt();
    return file;
  }
  ErrorCode open(const File& file, size_t count = 1) {
    // Sets can remove streams from the document's storage, so it gets a copy and the file can be
    // opened again.
    document().rootStorage = file.copy().storage;
    return read(file.header, [&](QMTSLVStream& stream) -> ErrorCode {
      stream.SaveFormat = file.format;
      while (count--)
        if (auto e = sets.emplace_back(makeRef<SRSavedRecords>(source))->LoadTSLV(stream)) return e;
      return 0;
    });
  }
};

inline SortFieldList byNameAndAmount() {
  return {SortField(kName), SortField(kAmount, true)};
}

}  // namespace vr::sample
