// Imploded data: literals, and copies from a window of up to 4 KB.
//
//   coded      1 byte   0: literals are plain bytes, 1: they are coded
//   window     1 byte   4, 5, 6: 1, 2, 4 KB
//   items      bits     0 literal | 1 length distance; length 519 ends the data, without a distance
//   length     a code for its base, then plain bits to add
//   distance   less 1: a code for its upper 6 bits, then the lower ones plain, `window` of them (length 2: 2)
//
// Bits are taken from each byte from the lowest up. Plain numbers begin with their lowest bit; codes begin
// with their highest, and are inverted. A copy may overlap what it writes, but never reaches before the
// start.
#include "framework/files/implode.h"

#include <bit>

#include "framework/base/error.h"
#include "framework/files/deflate.h"

namespace vr {
namespace {

// Length 519 is also the greatest sum that the last range can give, 264 + 255, so the longest copy
// stops one short of it.
constexpr uint32_t kShortestCopy = 2, kLongestCopy = 518, kEndOfData = 519;
constexpr int kDistanceCodeBits = 6, kSmallestWindow = 4, kLargestWindow = 6, kShortCopyBits = 2;
constexpr size_t kMostHistory = 1 << (kDistanceCodeBits + kLargestWindow), kChunk = 65280;

// ---- The codes

struct Bits {
  uint16_t value;  // the first bit is the lowest
  uint8_t count;
};

// Canonical: shorter codes come first, equal lengths in the order of their symbols.
template <size_t Symbols, int Longest>
struct PrefixCode {
  Bits ofSymbol[Symbols] = {};
  uint8_t symbolAt[1 << Longest] = {};  // by the next bits; every pattern has one

  // Counts codes upwards within a length and doubles the count for the next, so that no code
  // begins with another. In kLengthCode symbol 0 gets 00, the count goes from 1 to 2, and symbols
  // 1 to 3 get 010, 011 and 100.
  constexpr PrefixCode(const uint8_t (&lengths)[Symbols]) {
    uint32_t code = 0;
    for (int length = 1; length <= Longest; ++length, code <<= 1)
      for (size_t symbol = 0; symbol < Symbols; ++symbol)
        if (lengths[symbol] == length) add(symbol, code++, length);
  }
  // Reverses and inverts the code, so that put() and peek() can use it as it is: 010 becomes 101,
  // which is 5.
  constexpr void add(size_t symbol, uint32_t code, int length) {
    uint32_t stored = 0;
    for (int bit = 0; bit < length; ++bit) stored = stored << 1 | (~code >> bit & 1);
    ofSymbol[symbol] = {uint16_t(stored), uint8_t(length)};
    // The bits above the code belong to whatever follows, so all their values lead to this symbol:
    // for 5 with 3 bits the places 5, 13, 21 and so on.
    for (; stored < 1 << Longest; stored += 1 << length) symbolAt[stored] = uint8_t(symbol);
  }
};

// The index is the symbol in kLengthCode, so length 3 has the shortest code. Ranges must leave no
// gap: 16 with 3 extra bits covers 16 to 23, and the next begins at 24.
constexpr struct {
  uint16_t base;
  uint8_t extraBits;
} kLengths[] = {{3, 0},  {2, 0},  {4, 0},  {5, 0},  {6, 0},  {7, 0},  {8, 0},   {9, 0},
                {10, 1}, {12, 2}, {16, 3}, {24, 4}, {40, 5}, {72, 6}, {136, 7}, {264, 8}};

// clang-format off
constexpr PrefixCode<16, 7> kLengthCode({
     2,  3,  3,  3,  4,  4,  4,  5,  5,  5,  5,  6,  6,  6,  7,  7,
});
constexpr PrefixCode<64, 8> kDistanceCode({
     2,  4,  4,  5,  5,  5,  5,  6,  6,  6,  6,  6,  6,  6,  6,  6,
     6,  6,  6,  6,  6,  6,  7,  7,  7,  7,  7,  7,  7,  7,  7,  7,
     7,  7,  7,  7,  7,  7,  7,  7,  7,  7,  7,  7,  7,  7,  7,  7,
     8,  8,  8,  8,  8,  8,  8,  8,  8,  8,  8,  8,  8,  8,  8,  8,
});
constexpr PrefixCode<256, 13> kLiteralCode({
    11, 12, 12, 12, 12, 12, 12, 12, 12,  8,  7, 12, 12,  7, 12, 12,
    12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 13, 12, 12, 12, 12, 12,
     4, 10,  8, 12, 10, 12, 10,  8,  7,  7,  8,  9,  7,  6,  7,  8,
     7,  6,  7,  7,  7,  7,  8,  7,  7,  8,  8, 12, 11,  7,  9, 11,
    12,  6,  7,  6,  6,  5,  7,  8,  8,  6, 11,  9,  6,  7,  6,  6,
     7, 11,  6,  6,  6,  7,  9,  8,  9,  9, 11,  8, 11,  9, 12,  8,
    12,  5,  6,  6,  6,  5,  6,  6,  6,  5, 11,  7,  5,  6,  5,  5,
     6, 10,  5,  5,  5,  5,  8,  7,  8,  8, 10, 11, 11, 12, 12, 12,
    13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13,
    13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13,
    13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13,
    12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12,
    12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12,
    12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12,
    13, 12, 13, 13, 13, 12, 13, 13, 13, 12, 13, 13, 13, 13, 12, 13,
    13, 13, 12, 12, 12, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13,
});
// clang-format on

constexpr auto kSymbolOfLength = [] {
  // The last range fills 264 to 519, exactly to the end of the array. Entries 0 and 1 belong to no
  // range; putLength() is not called with them.
  std::array<uint8_t, kEndOfData + 1> symbols{};
  for (uint8_t symbol = 0; symbol < std::size(kLengths); ++symbol)
    std::fill_n(&symbols[kLengths[symbol].base], 1 << kLengths[symbol].extraBits, symbol);
  return symbols;
}();

// Both directions ask here, so that they split a distance alike. With 6 + 2 bits a copy of two
// bytes reaches 256 back; longer ones reach the whole window.
constexpr int plainDistanceBits(uint32_t length, int window) {
  return length == kShortestCopy ? kShortCopyBits : window;
}

// ---- Imploding. Failures of the source and the sink are thrown.

class BitWriter {
 public:
  explicit BitWriter(const ByteSink& write) : write_(write), bytes_(kChunk) {}
  void put(Bits code) { put(code.value, code.count); }
  // Fewer than 8 bits are waiting here, so even a code of 13 fits. The value must have no bits
  // from `count` up, or they would spoil what is put next.
  void put(uint32_t value, int count) {
    bits_ |= value << count_;
    for (count_ += count; count_ >= 8; count_ -= 8, bits_ >>= 8) {
      if (used_ == kChunk) flush();
      bytes_[used_++] = uint8_t(bits_);
    }
  }
  void finish() {
    // Fills the last byte with zeros: 3 waiting bits need -3 & 7 = 5 more, and none need 0.
    put(0, -count_ & 7);
    flush();
  }

 private:
  void flush() { QMThrowError(write_(bytes_.data(), std::exchange(used_, 0))); }
  const ByteSink& write_;
  std::vector<uint8_t> bytes_;
  size_t used_ = 0;
  uint32_t bits_ = 0;
  int count_ = 0;
};

// Takes the longest copy that it finds at each place. Places that begin with the same two bytes are chained.
class Imploder {
 public:
  Imploder(const ByteSource& read, const ByteSink& write, bool coded, int window)
      : read_(read), out_(write), coded_(coded), window_(window) {}

  void run() {
    out_.put(coded_, 8);
    out_.put(uint32_t(window_), 8);
    while (readAhead()) {
      const Copy copy = longestCopy();
      if (copy.length < kShortestCopy)
        putLiteral(*byteAt(place_));
      else
        putCopy(copy);
      // Length 1 stands for a literal. Places inside a copy are entered one by one as well, so
      // that later copies can begin there.
      for (uint32_t i = 0; i < copy.length; ++i) advance();
    }
    putLength(kEndOfData);
    out_.finish();
  }

 private:
  static constexpr int kHashBits = 13, kMostTries = 32;
  struct Copy {
    uint32_t length, distance;
  };

  // Places keep their numbers when readAhead() moves the buffer, but pointers from here do not
  // stay valid for them.
  uint8_t* byteAt(uint64_t place) { return data_.data() + (place - first_); }
  // The place that the table has for the pair of bytes at this one. The odd factor spreads the pairs evenly.
  uint64_t& latestLike(uint64_t place) {
    // Two bytes must be there, which both callers test first. Different pairs may share an entry;
    // longestCopy() compares the bytes themselves.
    const uint8_t* pair = byteAt(place);
    return latest_[uint32_t(pair[0] << 8 | pair[1]) * 0x9E3779B1u >> (32 - kHashBits)];
  }

  // Keeps more than the longest copy ahead, while the source has it. False at the end.
  bool readAhead() {
    // The one byte beyond 518 gives advance() a whole pair even at the last place of the longest
    // copy.
    while (!sourceEnded_ && end_ - place_ <= kLongestCopy) {
      if (end_ - first_ == data_.size()) {
        // In a full buffer at least 68858 bytes lie before place_, so 4096 can be kept and the
        // rest make room. first_ must change after the move, because byteAt() counts from it.
        const uint64_t kept = place_ - kMostHistory;
        memmove(data_.data(), byteAt(kept), end_ - kept);
        first_ = kept;
      }
      size_t got;
      QMThrowError(read_(byteAt(end_), data_.size() - (end_ - first_), got));
      end_ += got;
      // A short read is not the end; 0 bytes are.
      sourceEnded_ = !got;
    }
    return place_ < end_;
  }

  void advance() {
    // Puts this place at the head of its chain and links it to the former head. The last byte of
    // the data begins no pair.
    if (place_ + 1 < end_) earlier_[place_ % kMostHistory] = std::exchange(latestLike(place_), place_);
    ++place_;
  }

  Copy longestCopy() {
    Copy best{1, 0};
    const auto most = uint32_t(std::min<uint64_t>(end_ - place_, kLongestCopy));
    if (most < kShortestCopy) return best;
    const uint8_t* here = byteAt(place_);
    uint64_t from = latestLike(place_);
    // Goes from the nearest place backwards. Links within reach are still intact: a slot in
    // earlier_ is used again 4096 places later, which even for the farthest candidate is place_
    // itself, not yet entered.
    for (int tries = kMostTries; tries && best.length < most && place_ - from <= reach(kLongestCopy);
         --tries) {
      const uint8_t* there = byteAt(from);
      // A longer match must agree at this index too, so one comparison rules out the others early.
      if (there[best.length] == here[best.length]) {
        const Copy copy{uint32_t(std::mismatch(here, here + most, there).first - here),
                        uint32_t(place_ - from)};
        // Equal lengths keep the nearer place. Two bytes found more than 256 back are refused,
        // since their distance could not be written.
        if (copy.length > best.length && copy.distance <= reach(copy.length)) best = copy;
      }
      from = earlier_[from % kMostHistory];
    }
    return best;
  }
  uint32_t reach(uint32_t length) const {
    return 1u << (kDistanceCodeBits + plainDistanceBits(length, window_));
  }

  void putLiteral(uint8_t byte) {
    out_.put(0, 1);
    out_.put(coded_ ? kLiteralCode.ofSymbol[byte] : Bits{byte, 8});
  }
  // Length 20 has symbol 10 with base 16, and puts 4 in 3 bits. The end of the data is symbol 15
  // and 255 in 8 bits.
  void putLength(uint32_t length) {
    const uint8_t symbol = kSymbolOfLength[length];
    out_.put(1, 1);
    out_.put(kLengthCode.ofSymbol[symbol]);
    out_.put(length - kLengths[symbol].base, kLengths[symbol].extraBits);
  }
  // With 6 plain bits, distance 1000 becomes 999: the code for 15, then 39.
  void putCopy(Copy copy) {
    const int plain = plainDistanceBits(copy.length, window_);
    putLength(copy.length);
    out_.put(kDistanceCode.ofSymbol[(copy.distance - 1) >> plain]);
    out_.put((copy.distance - 1) % (1u << plain), plain);
  }

  const ByteSource& read_;
  BitWriter out_;
  const bool coded_;
  const int window_;
  bool sourceEnded_ = false;
  // Places are counted from beyond the window, so that 0, which ends a chain, is always out of reach.
  uint64_t first_ = kMostHistory + 1, place_ = first_, end_ = first_;
  std::vector<uint8_t> data_ = std::vector<uint8_t>(kMostHistory + kChunk);  // from first_ to end_
  std::vector<uint64_t> latest_ = std::vector<uint64_t>(1 << kHashBits);
  // Indexed by place modulo 4096: the place before it in the same chain.
  std::vector<uint64_t> earlier_ = std::vector<uint64_t>(kMostHistory);
};

// ---- Exploding. Damage is thrown too.

class BitReader {
 public:
  explicit BitReader(const ByteSource& read) : read_(read), bytes_(kChunk) {}
  // A count of 0 takes nothing and gives 0, as lengths without extra bits need.
  uint32_t take(int count) {
    const uint32_t value = peek(count);
    drop(count);
    return value;
  }
  template <size_t Symbols, int Longest>
  uint8_t take(const PrefixCode<Symbols, Longest>& code) {
    // Looks at as many bits as the longest code has, then drops those of the code found. Near the
    // end some may be missing, which matters only if the code itself needs them.
    const uint8_t symbol = code.symbolAt[peek(Longest)];
    drop(code.ofSymbol[symbol].count);
    return symbol;
  }

 private:
  uint32_t peek(int count) {  // 0 behind the end
    // Behind the end this asks the source again, so it must be able to answer 0 bytes repeatedly.
    for (; count_ < count && (next_ < filled_ || refill()); count_ += 8)
      bits_ |= uint32_t(bytes_[next_++]) << count_;
    return bits_ % (1u << count);
  }
  void drop(int count) {
    // Here data that end too early are noticed, since peek() fills up with zeros silently.
    if (count > count_) QMThrowError(damagedCompressedData());
    bits_ >>= count;
    count_ -= count;
  }
  bool refill() {
    next_ = 0;
    QMThrowError(read_(bytes_.data(), kChunk, filled_));
    return filled_ != 0;
  }

  const ByteSource& read_;
  std::vector<uint8_t> bytes_;
  size_t next_ = 0, filled_ = 0;
  uint32_t bits_ = 0;
  int count_ = 0;
};

// Rebuilds the data in a buffer: `written` is where bytes not yet given to the sink begin, `end`
// where the next one goes. Chunks written before damage is found stay with the sink.
ErrorCode explodeItems(BitReader& in, const ByteSink& write) {
  const uint32_t coded = in.take(8);
  const int window = int(in.take(8));
  if (coded > 1 || window < kSmallestWindow || window > kLargestWindow) return damagedCompressedData();
  std::vector<uint8_t> data(kMostHistory + kChunk);
  size_t written = 0, end = 0;
  for (;;) {
    // Makes room for the longest copy before each item, so the writes below need no test. The
    // history moved to the front has been written already, hence `written` starts behind it.
    if (end + kLongestCopy > data.size()) {
      if (auto e = write(data.data() + written, end - written)) return e;
      memmove(data.data(), &data[end - kMostHistory], kMostHistory);
      written = end = kMostHistory;
    }
    if (!in.take(1)) {
      data[end++] = coded ? in.take(kLiteralCode) : uint8_t(in.take(8));
      continue;
    }
    const auto& range = kLengths[in.take(kLengthCode)];
    uint32_t length = range.base + in.take(range.extraBits);
    if (length == kEndOfData) return write(data.data() + written, end - written);
    const int plain = plainDistanceBits(length, window);
    // The upper part has a declaration of its own because it must be taken first, and the operands
    // of + have no fixed order.
    const size_t upper = in.take(kDistanceCode), distance = (upper << plain) + in.take(plain) + 1;
    if (distance > end) return damagedCompressedData();
    // Goes forwards byte by byte, since a copy may read what it has just written: distance 1 and
    // length 5 repeat the last byte five times.
    for (; length; --length, ++end) data[end] = data[end - distance];
  }
}

}  // namespace

ErrorCode implode(const ByteSource& read, const ByteSink& write, ImplodeLiterals literals, int windowSize) {
  const int window = std::countr_zero(unsigned(windowSize)) - kDistanceCodeBits;
  // 4096 gives 12 - 6 = 6. 3072 would give 10 - 6 = 4 and pass the range, so the test for a single
  // bit is needed; it refuses 0 as well.
  if (!std::has_single_bit(unsigned(windowSize)) || window < kSmallestWindow || window > kLargestWindow)
    return QMSetError(error::notSupported);
  return guarded([&] { Imploder(read, write, literals == ImplodeLiterals::Coded, window).run(); });
}

ErrorCode explode(const ByteSource& read, const ByteSink& write) {
  return guarded([&] {
    BitReader in(read);
    return explodeItems(in, write);
  });
}

// ---- Whole files

ErrorCode QMCompressedStream::Compress(QMFileBase* source, QMFileBase* target) {
  if (auto e = begin(source, target)) return e;
  // With the default arguments the result begins with the bytes 0 and 6; Decompress() goes by that
  // first one.
  return implode([&](void* to, size_t room, size_t& got) { return readSource(to, room, got); },
                 [&](const void* bytes, size_t count) { return target_->Write(bytes, count); });
}

ErrorCode QMCompressedStream::Decompress(QMFileBase* source, QMFileBase* target, bool growAhead,
                                         uint64_t firstReservation, uint64_t mostBytes) {
  if (auto e = begin(source, target)) return e;
  uint8_t first;
  size_t peeked;
  if (auto e = source_->Read(&first, 1, peeked); e && e != error::endOfFile) return e;
  if (!peeked) return damagedCompressedData();
  // The expander needs this byte too, and begin() has counted it among those to read.
  if (auto e = source_->Seek(-1, CFile::current)) return e;
  const auto expand = first <= uint8_t(ImplodeLiterals::Coded) ? explode : inflateAll;
  return ExpandedOutput(*target_, mostBytes, growAhead, firstReservation).take([&](const ByteSink& write) {
    return expand([&](void* to, size_t room, size_t& got) { return readSource(to, room, got); }, write);
  });
}

ErrorCode QMCompressedStream::begin(QMFileBase* source, QMFileBase* target) {
  if (source) source_ = source;
  if (target) target_ = target;
  if (!source_ || !target_) return QMSetError(error::invalidFileHandle);
  uint64_t position, length;
  if (auto e = source_->GetPosition(position)) return e;
  if (auto e = source_->GetLength(length)) return e;
  // A position beyond the end leaves nothing to read, instead of a difference that wraps round.
  progress_.begin(length - std::min(position, length));
  return 0;
}

// Gives at most what begin() measured: `got` is 0 once that is used up, and bytes added to the
// source later are not read.
ErrorCode QMCompressedStream::readSource(void* to, size_t room, size_t& got) {
  got = size_t(std::min<uint64_t>(room, progress_.total() - progress_.done()));
  if (!got) return 0;
  if (auto e = source_->ReadAll(to, got)) return e;
  progress_.advance(got);
  return 0;
}

}  // namespace vr
