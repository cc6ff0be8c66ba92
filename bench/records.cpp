// Records, with the settings of reports, against memcpy.
#include <cstring>

#include "compare.h"
#include "framework/files/memory_file.h"
#include "framework/objects/record_stream.h"

using namespace vr;

// Writes and reads back many records through a QMTSLVStream in memory, once as plain blocks and
// once as nested records with small fields. compareRecords runs a caller's transfer in both
// directions, and inRecord wraps the fields in a record. One lambda serves for storing and
// loading, so the fields are read in the order in which they were written.
constexpr size_t kBytes = 64 << 20, kBlock = 4096;

// transfer(stream, storing, offset) does one record. The peer copies as many bytes in as many pieces.
template <class F>
static void compareRecords(const std::string& bench, size_t count, F&& transfer) {
  QMMemFile file;
  QMTSLVStream stream(&file, 0x700);
  stream.PrefixStrings = stream.ForceVersion = stream.MaskRecords = true;
  // storing is passed as a type, so transfer is compiled once for each direction and its choice is
  // a constant there. Rewinding lets each pass start at the first record.
  auto all = [&](auto storing) {
    must(stream.Rewind());
    for (size_t i = 0; i < count; ++i) transfer(stream, storing, i);
    must(stream.Flush());
  };
  // Fills the file before anything is timed: the peer needs its bytes, and their number divided by
  // count is the size of a piece.
  all(std::true_type());
  std::string from = file.GetBytes(), to = from;
  const size_t piece = from.size() / count;
  auto copy = [&] {
    for (size_t i = 0; i < count; ++i) memcpy(&to[i * piece], &from[i * piece], piece);
    must(to[piece] == from[piece]);
  };
  compare((bench + "_write").c_str(), "memcpy", [&] { all(std::true_type()); }, copy);
  compare((bench + "_read").c_str(), "memcpy", [&] { all(std::false_type()); }, copy);
}

// Calls fields between the start and the end of a record; records may nest, as records_mixed does.
// The length that FindRecord asks for is not used.
template <class F>
static void inRecord(QMTSLVStream& s, bool storing, uint16_t tag, F&& fields) {
  uint16_t version = 0x700;
  uint32_t length;
  must(storing ? s.BeginRecord(tag, version, 4) : s.FindRecord(tag, version, s.kEndOfContents, length));
  fields();
  must(storing ? s.EndRecord() : s.EndReadRecord());
}

int main() {
  keepFreedMemory();
  std::string blocks(kBytes, 'x');
  compareRecords("records_blocks", kBytes / kBlock, [&](QMTSLVStream& s, auto storing, size_t i) {
    // Reading puts the bytes back into the block they were written from. 64 MiB in blocks of 4,096
    // bytes make 16,384 records.
    char* block = &blocks[i * kBlock];
    inRecord(s, storing, 7,
             [&] { must(storing ? s.WriteBytes(block, kBlock) : s.ReadBytes(block, kBlock)); });
  });

  // Like a field of a report: its place and name, and within it a formula.
  std::string name = "Customer.Last Year's Sales";
  std::string formula = "if {Orders.Amount} > 1000 and {Orders.Shipped} then {Orders.Amount} * 0.95 else 0";
  int32_t width = 1440, height = 240;
  uint16_t kind = 3;
  double factor = 1.5;
  // Makes 419,430 records. All of them share the variables above, and reading stores into these
  // same variables.
  compareRecords("records_mixed", kBytes / 160, [&](QMTSLVStream& s, auto storing, size_t) {
    inRecord(s, storing, 159, [&] {
      must(storing ? s.WriteLong(width) : s.ReadLong(width));
      must(storing ? s.WriteLong(height) : s.ReadLong(height));
      must(storing ? s.WriteStringInCharset(name) : s.ReadString(name));
      inRecord(s, storing, 118, [&] {
        must(storing ? s.WriteCompactWord(kind) : s.ReadCompactWord(kind));
        must(storing ? s.WriteDouble(factor) : s.ReadDouble(factor));
        must(storing ? s.WriteStringInCharset(formula) : s.ReadString(formula));
      });
    });
  });
}
