// The records in which reports are stored: a tree, each record with a tag by which readers find it and skip
// what they do not know. All numbers are big-endian.
//
//   header    2 bytes   15-14 size of the length (0, 1, 2, 4) | 13 version follows | 12 texts have counts |
//                       11 masked | 10 tag follows | 9-0 tag
//   tag       2 bytes   of 0x400 and above
//   version   2 bytes   left out when it is the stream's default
//   length    by its size: the bytes of the value
//   value     fields in the order of their owner, and records
//
//   compact        1 byte below 0x80 | 2 bytes with the top bit set; negative numbers are stored as 0
//   compact long   2 bytes below 0x8000 | 4 bytes with the top bit set; negative numbers are stored as 0
//   text           [count, 4 bytes, with the 0] UTF-8, 0
//   no text        [count 0]
//
// Each byte is XORed with the low bytes of the tags of all masked records in whose value it lies.
#pragma once
#include <bit>
#include <cstring>
#include <optional>

#include "framework/base/error.h"
#include "framework/files/file.h"
#include "framework/objects/recent_records.h"
#include "platform/base/types.h"

namespace vr {

class QMDocBase;

enum : uint16_t { OlderFormat = 0x701, CurrentFormat = 0x801 };

class QMTSLVStream : public QMObject {
 public:
  static constexpr uint16_t kEndOfContents = 101;  // the usual stop tag

  QMTSLVStream(QMFileBase*, uint16_t defaultVersion, uint16_t saveFormat = CurrentFormat);
  ~QMTSLVStream() override;  // without Flush, errors of what is not written yet are lost
  // Flushes first, and goes on at the new file's position. Null only detaches. Open records are forgotten.
  ErrorCode AttachFile(QMFileBase*);
  ErrorCode TakeFile(std::unique_ptr<QMFileBase>);  // Like AttachFile, but the stream owns the file.
  ErrorCode Flush();                                // also puts the file where the stream stands
  ErrorCode Rewind();                               // open records are forgotten

  QMDocBase* document = nullptr;  // gives loaders the definition and its names
  const uint16_t DefaultVersion;
  uint16_t SaveFormat;  // Writers of records choose their form by it.
  // How the next records are written: their texts have counts, their versions stand there even if they are
  // the default, their values are masked, and their lengths may have fewer than 4 bytes.
  bool PrefixStrings = false, ForceVersion = false, MaskRecords = false, AllowShortLengths = true;

  // ---- Writing. After an error the owner drops the file.
  // A length size of 0 makes a record without a value.
  ErrorCode BeginRecord(uint16_t tag, uint16_t version, int lengthSize);
  ErrorCode EndRecord();  // error::notSupported when the value does not fit the length

  ErrorCode WriteByte(uint8_t v) { return put(v); }
  ErrorCode WriteWord(uint16_t v) { return put(v); }
  ErrorCode WriteShort(int16_t v) { return put(uint16_t(v)); }
  ErrorCode WriteDWord(uint32_t v) { return put(v); }
  ErrorCode WriteLong(int32_t v) { return put(uint32_t(v)); }
  ErrorCode WriteDouble(double v) { return put(std::bit_cast<uint64_t>(v)); }
  ErrorCode WriteCompactWord(uint16_t v) {
    if (v > 0x7FFF) v = 0;
    return v < 0x80 ? put(uint8_t(v)) : put(uint16_t(v | 0x8000));
  }
  ErrorCode WriteCompactShort(int16_t v) { return WriteCompactWord(uint16_t(v)); }
  ErrorCode WriteCompactULong(uint32_t v) {
    if (v > 0x7FFFFFFF) v = 0;
    return v < 0x8000 ? put(uint16_t(v)) : put(v | 0x80000000);
  }
  ErrorCode WriteCompactLong(int32_t v) { return WriteCompactULong(uint32_t(v)); }
  ErrorCode WriteBool(int v) { return WriteCompactShort(int16_t(v)); }  // Also used for enumerations.
  ErrorCode WriteCompactPoint(Point);
  ErrorCode WriteCompactSize(Size);
  ErrorCode WriteCompactRect(const Rect&);
  ErrorCode WriteBytes(const void*, size_t count);
  // A 0 within the text becomes "_", and a byte that is no UTF-8 becomes U+FFFD. Of a font's character sets
  // only that of symbols matters: toSymbolText.
  ErrorCode WriteStringInCharset(std::string_view, uint8_t charset = 1);
  ErrorCode WriteStringOrNull(const std::string* text, uint8_t charset = 1) {  // Also called WriteWideString.
    if (text) return WriteStringInCharset(*text, charset);
    return PrefixStrings ? WriteDWord(0) : 0;
  }

  // ---- Reading. Past the end of the record, and outside of all: error::readPastEndOfRecord. But a length of
  // one or two bytes is taken to have wrapped when it was written, and grows.

  // Enters the record. One that is longer than the file answers error::endOfFile, so its length is a safe
  // bound for what is allocated.
  ErrorCode ReadRecordHeader(uint16_t& tag, uint16_t& version, uint32_t& length);
  // Enters the next record with the tag, and skips others. `version` comes as the newest that the caller
  // knows, and leaves as the record's; a newer one answers error::unsupportedVersion. At the stop tag, which
  // stays unread, and at the end of the record around (if its length has 4 bytes), it answers
  // error::recordNotFound.
  ErrorCode FindRecord(uint16_t tag, uint16_t& version, uint16_t stopTag, uint32_t& length);
  ErrorCode EndReadRecord();  // skips what is unread. Also: SkipRestOfRecord
  uint32_t BytesLeftInRecord() const;
  ErrorCode SkipBytes(uint32_t);

  ErrorCode ReadByte(uint8_t& v) { return take(v); }
  ErrorCode ReadWord(uint16_t& v) { return take(v); }
  ErrorCode ReadShort(int16_t& v) { return takeAs<uint16_t>(v); }
  ErrorCode ReadDWord(uint32_t& v) { return take(v); }
  ErrorCode ReadLong(int32_t& v) { return takeAs<uint32_t>(v); }
  ErrorCode ReadDouble(double& v) { return takeAs<uint64_t>(v); }
  ErrorCode ReadCompactWord(uint16_t& v) {  // Also reads what WriteCompactShort and WriteBool wrote.
    uint8_t first;
    if (auto e = take(first)) return e;
    v = first;
    return first < 0x80 ? 0 : takeSecondByte(v);
  }
  ErrorCode ReadCompactWordValue(int32_t&);  // Like ReadCompactWord, into a wider variable.
  ErrorCode ReadCompactLong(int32_t&);
  ErrorCode ReadCompactPoint(Point&);
  ErrorCode ReadCompactSize(Size&);
  ErrorCode ReadCompactRect(Rect&);
  ErrorCode ReadBytes(void*, size_t count);
  ErrorCode ReadString(std::string&);  // no text reads as an empty one
  ErrorCode SkipString() {
    uint32_t count;
    if (!hasCountedTexts()) return skipUntilZero();
    if (auto e = take(count)) return e;
    return count ? skipCounted(count) : 0;
  }
  ErrorCode ReadOptionalString(std::optional<std::string>&);  // Also called ReadBSTR and ReadWideString.

  // ---- Records that are stored alike are read once. What is made of them rests on nothing but their bytes,
  // the stream's document and the variant, which the reader chooses; and it never changes.
  //
  //   if (auto known = stream.SkipKnownRecords<Look>()) return use(known);
  //   const uint64_t start = stream.GetPosition();
  //   ...                                    // reads whole records
  //   stream.RememberRecords(start, look);
  template <class T>
  std::shared_ptr<const T> SkipKnownRecords(uint32_t variant = 0) {  // null: they are to be read
    return std::static_pointer_cast<const T>(skipKnownRecords(readingOf<T>(variant)));
  }
  template <class T>
  void RememberRecords(uint64_t start, std::shared_ptr<const T> made, uint32_t variant = 0) {
    rememberRecords(start, readingOf<T>(variant), std::move(made));
  }
  // Called before the document drops what the remembered values hold, such as fonts.
  void ForgetKnownRecords() { recent_ = {}; }
  uint64_t GetPosition() const { return base_ + uint64_t(next_ - buffer_.get()); }  // in the file

 private:
  struct Frame {
    uint64_t start, end;  // of the record's value; while it is written, the end is not known
    uint8_t lengthSize;
    uint8_t mask;  // What the record adds to the stream's mask.
    bool prefixStrings;
  };
  // The records around the next byte, the innermost last. They change too often for the calls of a vector.
  class Frames {
   public:
    bool empty() const { return !count_; }
    Frame& front() { return frames_[0]; }
    Frame& back() { return frames_[count_ - 1]; }
    const Frame& back() const { return frames_[count_ - 1]; }
    void push(uint64_t start, uint64_t end, uint8_t lengthSize, uint8_t mask, bool prefixStrings) {
      if (count_ == frames_.size()) [[unlikely]]
        frames_.resize(2 * count_ + 8);
      frames_[count_++] = {start, end, lengthSize, mask, prefixStrings};
    }
    void pop() { --count_; }
    void clear() { count_ = 0; }

   private:
    std::vector<Frame> frames_;  // more than are in use
    size_t count_ = 0;
  };
  struct Header {
    uint16_t tag, version;
    uint8_t lengthSize;
    bool masked, countedTexts;
    uint32_t length;
    uint64_t end;  // of the record's value
  };

  // Converts a number to its stored bytes, and back.
  template <class T>
  T converted(T v) const {
    static_assert(std::is_unsigned_v<T> && std::endian::native == std::endian::little);
    if constexpr (sizeof v == 8) return __builtin_bswap64(v) ^ mask_;
    if constexpr (sizeof v == 4) return __builtin_bswap32(v) ^ uint32_t(mask_);
    if constexpr (sizeof v == 2) return __builtin_bswap16(v) ^ uint16_t(mask_);
    return v ^ T(mask_);
  }
  template <class T>
  ErrorCode put(T v) {
    if (writeEnd_ - next_ < ptrdiff_t(sizeof v)) [[unlikely]]
      if (auto e = makeRoom()) return e;
    putUnchecked(v);
    return 0;
  }
  template <class T>
  void putUnchecked(T v) {
    v = converted(v);
    memcpy(std::exchange(next_, next_ + sizeof v), &v, sizeof v);
  }
  template <class T>
  ErrorCode take(T& v) {
    if (readEnd_ - next_ < ptrdiff_t(sizeof v)) [[unlikely]]
      if (auto e = fetchField(sizeof v)) return e;
    v = takeUnchecked<T>();
    return 0;
  }
  template <class T>
  T takeUnchecked() {
    return numberAt<T>(std::exchange(next_, next_ + sizeof(T)));
  }
  template <class T>
  T numberAt(const uint8_t* stored) const {
    T v;
    memcpy(&v, stored, sizeof v);
    return converted(v);
  }
  template <class Stored, class T>
  ErrorCode takeAs(T& v) {
    Stored stored;
    if (auto e = take(stored)) return e;
    v = std::bit_cast<T>(stored);
    return 0;
  }

  bool hasCountedTexts() const { return !reading_.empty() && reading_.back().prefixStrings; }
  bool isWriting() const { return writeEnd_ != buffer_.get(); }
  template <class T>
  RecentRecords::Reading readingOf(uint32_t variant) const {
    return {&typeid(T), document, uint8_t(mask_), variant};
  }
  std::shared_ptr<const void> skipKnownRecords(const RecentRecords::Reading&);
  void rememberRecords(uint64_t start, const RecentRecords::Reading&, std::shared_ptr<const void> made);
  void forgetRecords();
  void emptyBuffer(uint64_t position);
  ErrorCode writeOut();
  ErrorCode makeRoom();
  ErrorCode patchLength(const Frame&, uint32_t length);
  ErrorCode fill(size_t wanted);
  ErrorCode fetchField(size_t size);
  ErrorCode moveTo(uint64_t position);
  ErrorCode checkFileReaches(uint64_t position);
  ErrorCode checkRecordHolds(uint64_t count);
  void boundReading();
  void boundReading(uint64_t end);
  ErrorCode takeHeader(Header&);
  void enter(const Header&);
  ErrorCode takeSecondByte(uint16_t&);
  ErrorCode skipCounted(uint32_t);
  ErrorCode skipUntilZero();
  ErrorCode takeText(std::string&, bool& present);
  ErrorCode takeUntilZero(std::string&);

  std::unique_ptr<QMFileBase> own_;
  QMFileBase* file_ = nullptr;
  Frames writing_, reading_;
  uint64_t mask_ = 0;  // the byte that numbers and texts are XORed with, eight times
  RecentRecords recent_;

  // The buffer holds either bytes that wait to be written, up to next_, or bytes that were read, up to
  // filled_. The ends that are not in use lie at its beginning.
  std::unique_ptr<uint8_t[]> buffer_;
  uint8_t *next_, *writeEnd_, *filled_;
  uint8_t* readEnd_;         // filled_, or the end of the record when that comes first
  uint64_t base_ = 0;        // where the buffer's first byte stands in the file
  uint64_t fileLength_ = 0;  // when it was last asked for
};

// Text in a font of symbols is stored with each character of code page 1252, from the blank on, moved to
// U+F000 plus its byte. Readers learn the font after the text, and move it back themselves.
inline constexpr uint8_t kSymbolCharset = 2;
std::string toSymbolText(std::string_view);
std::string fromSymbolText(std::string_view);

}  // namespace vr
