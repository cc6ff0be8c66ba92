// Records of 100 bytes are stored, sorted by a text and a number, and read again in that order from the
// reopened file. SQLite does the same on the same disk. Each side has a process of its own, for its peak of
// memory.
#include <sqlite3.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zlib.h>

#include <chrono>
#include <cstdio>
#include <filesystem>

#include "../tests/report/saved/saved_report.h"
#include "report/saved/data_view.h"

using namespace vr;
using namespace vr::sample;

namespace {

constexpr FieldPlace kText{40, 2, 56, FieldType::String};
constexpr SavedRecordsShape kShape{100};
// Both sides use this path, but one after the other: `alone` removes the file before and after
// each side, so neither meets the tables or streams of the other.
const std::string kPath = "build/saved_records.bench";

// Lies in memory that the parent and the child process share, so it holds plain numbers and no
// pointers. The mapping starts with zeros, on which the `+=` in `deflateOnly` relies. The child
// fills in the times and sums, and the parent adds `megabytes` when the child has ended.
struct Figures {
  double store, sort, first, again, megabytes;
  uint64_t sorted, sortedAgain;  // depend on every record's place
};

// A row follows from its number alone, so both processes make the same rows without exchanging
// data.
struct Row {
  explicit Row(uint32_t n) {
    // The product wraps at 64 bits, and the higher bits serve for the name and the amount. Adding
    // 1 keeps row 0 from becoming all zeros: it gets the name "368859 Street" and the amount
    // 89770.
    const uint64_t mixed = (n + 1) * 0x9E3779B97F4A7C15;
    name = std::to_string((mixed >> 40) % 1000003) + " Street";
    amount = double((mixed >> 16) % 100000);
    text = "Order " + std::to_string(n) + " was delivered to door " + std::to_string(mixed % 977);
  }
  void into(DSRecordStore& to, uint32_t n) const {
    // The record is used again for each row, so it is zeroed first. Otherwise the end of a longer
    // text would remain behind a shorter one, and `strcmp` in `Sorted::compare` would find no end
    // at the right place.
    to.record.assign(kShape.recordLength, {});
    put(to.record, kName, name.data(), name.size());
    put(to.record, kAmount, &amount, sizeof amount);
    put(to.record, kText, text.data(), text.size());
    to.SetSequenceNumber(n);
  }
  std::string name, text;
  double amount;
};

// Answers the seconds since the call before and starts the next lap. The first call in a process
// answers about zero, so calls whose result is dropped serve to leave the work before them out of
// the figures.
double lap() {
  static auto last = std::chrono::steady_clock::now();
  const auto now = std::chrono::steady_clock::now();
  return std::chrono::duration<double>(now - std::exchange(last, now)).count();
}

struct Ours : Report {
  struct Sorted : Source {
    using Source::Source;
    // The set stays owned by `set`. Until that is assigned the answer is null, so `ours` assigns
    // it before it appends, loads or reads.
    SRSavedRecords* GetSavedRecords(bool) override { return set.get(); }
    const RecordLayout& layout(RecordKind kind) const override {
      return kind == RecordKind::Record ? fields : Source::layout(kind);
    }
    // Texts by their bytes, as the peer compares them.
    ErrorCode compare(const SortField& by, const void* a, const void* b, int& order) override {
      // Amounts are left to the base class; names alone are compared here.
      if (by.place != kName) return Source::compare(by, a, b, order);
      order = strcmp(static_cast<const char*>(a), static_cast<const char*>(b));
      return 0;
    }
    // Loads the first eight bytes of a name and swaps them, so that on a little-endian machine the
    // first character weighs most and the numbers order as `strcmp` orders the bytes: "1 Street"
    // comes before "12 Street", because the space is below the "2". The shortest name, "0 Street",
    // has just eight bytes. A number of up to seven digits and the space behind it fit into the
    // key, so different names get different keys here.
    uint64_t sortKey(const SortField&, const void* name) const override {
      return __builtin_bswap64(valueAs<uint64_t>(name));
    }
    RecordLayout fields{{kName, kAmount, kText}};
    Ref<SRSavedRecords> set;
  } records{*view, DSDataSourceParameters(&document())};
  // Declared after `records`, which it refers to, so that it is built later and destroyed earlier.
  DSDataView shown{records};

  // Writes the set, then the view, and answers the header from which `ours` loads them in the same
  // order. The storage is transacted, so the streams are closed first and then committed to the
  // file; `adopt` follows only when the commit has succeeded.
  std::string save() {
    std::string header;
    SaveScope scope;
    must(write(header, [&](QMTSLVStream& stream) {
      if (auto e = records.set->Save(stream, scope)) return e;
      if (auto e = shown.Save(stream, scope)) return e;
      return records.GetStreamTable()->CloseAll();
    }));
    mustSucceed(document().rootStorage->Commit());
    scope.adopt();
    return header;
  }
  // Reads through the view in its sorted order. `first` gets the lap that ends with the first
  // record, which starts a new lap, so the caller has to add another `lap()` for the rest.
  uint64_t readAll(uint32_t count, double& first) {
    uint64_t sum = 0;
    DSRecordStore record;
    for (uint32_t i = 0; i < count; ++i) {
      must(shown.GetRecord(i, record));
      if (i == 0) first = lap();
      // Multiplying by 31 makes the sum depend on the order: 5 then 7 gives 162, 7 then 5 gives
      // 222. Rows equal in both name and amount may change places without changing it. The amounts
      // are whole numbers, so the conversion loses nothing.
      sum = sum * 31 + uint64_t(valueAs<double>(&record.record[kAmount.offset]));
    }
    return sum;
  }
};

void ours(uint32_t count, Figures& f) {
  constexpr uint32_t kMode = STGM_READWRITE | STGM_SHARE_EXCLUSIVE | STGM_TRANSACTED;
  std::string header;
  {
    // The block ends `run` before the same path is opened again, because both openings ask for
    // exclusive access.
    Ours run;
    lap();
    mustSucceed(StgCreateDocfile(kPath, kMode | STGM_CREATE, run.document().rootStorage));
    run.records.set = CreateSavedRecords(kShape, run.records);
    run.records.set->SetSortFields({SortField(kName), SortField(kAmount)}, true);
    DSRecordStore record;
    for (uint32_t n = 0; n < count; ++n) {
      Row(n).into(record, n);
      must(run.records.set->AppendRecord(record));
    }
    must(run.records.set->FinishReading());
    // This save belongs to the time for storing, as the COMMIT does for the peer. Its header is
    // dropped, because the save after sorting makes the one that is loaded.
    run.save();
    f.store = lap();
    must(run.shown.BuildPages());
    f.sorted = run.readAll(count, f.first);
    // `f.first` already holds the time for `BuildPages` and the first record. With 0.4 s there and
    // 2 s for the other records, sorting counts 2.4 s.
    f.sort = f.first + lap();
    header = run.save();
  }
  Ours again;
  // Drops the time of the second save and of both reports' destruction and construction, so that
  // `again` starts with the opening of the file.
  lap();
  mustSucceed(StgOpenStorage(kPath, kMode, again.document().rootStorage));
  again.records.set = makeRef<SRSavedRecords>(again.records);
  must(again.read(header, [&](QMTSLVStream& stream) {
    stream.SaveFormat = CurrentFormat;
    if (auto e = again.records.set->LoadTSLV(stream)) return e;
    return again.shown.LoadTSLV(stream);
  }));
  f.sortedAgain = again.readAll(count, f.again);
  f.again += lap();
}

void peer(uint32_t count, Figures& f) {
  sqlite3* db = nullptr;
  sqlite3_stmt* statement = nullptr;
  auto run = [&](const char* sql) {
    if (sqlite3_exec(db, sql, nullptr, nullptr, nullptr)) abort();
  };
  // Asks for both texts as well, so that SQLite has to deliver whole rows as our side does. A null
  // text would end the loop early and show as a different sum.
  auto readAll = [&] {
    uint64_t sum = 0;
    sqlite3_prepare_v2(db, "SELECT name, amount, text FROM t ORDER BY name, amount", -1, &statement, nullptr);
    while (sqlite3_step(statement) == SQLITE_ROW && sqlite3_column_text(statement, 0) &&
           sqlite3_column_text(statement, 2))
      sum = sum * 31 + uint64_t(sqlite3_column_double(statement, 1));
    sqlite3_finalize(statement);
    return sum;
  };
  lap();
  sqlite3_open(kPath.c_str(), &db);
  // One transaction spans all inserts; otherwise each would be committed by itself.
  run("CREATE TABLE t(name TEXT, amount REAL, text TEXT); BEGIN");
  sqlite3_prepare_v2(db, "INSERT INTO t VALUES(?, ?, ?)", -1, &statement, nullptr);
  for (uint32_t n = 0; n < count; ++n) {
    const Row row(n);
    // SQLITE_STATIC makes SQLite keep the pointer instead of a copy. `row` lives until the step is
    // done, and the next row binds its own texts before the statement runs again.
    sqlite3_bind_text(statement, 1, row.name.data(), int(row.name.size()), SQLITE_STATIC);
    sqlite3_bind_double(statement, 2, row.amount);
    sqlite3_bind_text(statement, 3, row.text.data(), int(row.text.size()), SQLITE_STATIC);
    if (sqlite3_step(statement) != SQLITE_DONE) abort();
    sqlite3_reset(statement);
  }
  sqlite3_finalize(statement);
  run("COMMIT");
  f.store = lap();
  f.sorted = readAll();
  f.sort = lap();
  // Made after the timed sort, so that the first reading has to sort and the second can follow the
  // index. The lap after closing drops the time for it, as our side's second save is not counted
  // either.
  run("CREATE INDEX i ON t(name, amount)");
  sqlite3_close(db);
  lap();
  sqlite3_open(kPath.c_str(), &db);
  f.sortedAgain = readAll();
  f.again = lap();
}

// Times only the compression of the same records, in pages of 1,000 records or 100,000 bytes.
// Whole pages are made, so a count of 1,500 would compress 2,000 records; the counts in use are
// multiples of 1,000.
void deflateOnly(uint32_t count, Figures& f) {
  DSRecordStore record;
  RecordBytes page, packed(compressBound(1000 * kShape.recordLength));
  for (uint32_t n = 0; n < count; page.clear()) {
    for (int i = 0; i < 1000; ++i, ++n) {
      Row(n).into(record, n);
      page.insert(page.end(), record.record.begin(), record.record.end());
    }
    // `compress2` reads the room in `packed` from `size` and writes the packed length into it, so
    // it is set again for each page.
    uLongf size = packed.size();
    // Leaves the making of the rows out of the time.
    lap();
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<Bytef*>(page.data()),
              page.size(), 3);
    f.store += lap();
  }
}

// Runs one side in a child process and waits for it. The peak of memory that `wait4` reports is
// therefore that side's own, not raised by the side before.
Figures alone(void (*side)(uint32_t, Figures&), uint32_t count) {
  auto* shared = static_cast<Figures*>(
      mmap(nullptr, sizeof(Figures), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  // A file left by a broken run would make the peer's CREATE TABLE fail.
  std::filesystem::remove(kPath);
  if (fork() == 0) {
    side(count, *shared);
    // Unlike `exit`, this does not flush the output buffers copied from the parent, so lines that
    // `main` has printed but not yet flushed do not appear twice.
    _exit(0);
  }
  int status = 0;
  rusage used{};
  // A failed check or a signal in the child gives a status other than zero, and its figures are
  // not used.
  if (wait4(-1, &status, 0, &used) < 0 || status) abort();
  std::filesystem::remove(kPath);
  // Linux counts this in kilobytes.
  shared->megabytes = double(used.ru_maxrss) / 1024;
  return *shared;
}

}  // namespace

int main(int argc, char** argv) {
  // The argument is the largest number of millions to run: with 1, the round of 10 million is left
  // out.
  for (uint32_t millions : {1, 10}) {
    if (argc > 1 && millions > uint32_t(atoi(argv[1]))) break;
    const Figures a = alone(ours, millions * 1000000), b = alone(peer, millions * 1000000);
    if (a.sorted != b.sorted || a.sortedAgain != b.sorted) {
      puts("the orders differ");
      return 1;
    }
    // The ratios are the peer's time divided by ours, so more than 1 means that ours is faster.
    for (auto [name, time] :
         {std::pair("store", &Figures::store), {"sort", &Figures::sort}, {"again", &Figures::again}})
      printf("bench saved_records_%s_%um ratio %.2f (ours %.2f s, sqlite %.2f s)\n", name, millions,
             b.*time / a.*time, a.*time, b.*time);
    printf("  first record after %.3f s; peak %.0f MB (sqlite %.0f MB); plain deflate %.2f s\n", a.first,
           a.megabytes, b.megabytes, alone(deflateOnly, millions * 1000000).store);
    fflush(stdout);
  }
}
