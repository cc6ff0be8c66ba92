// The records in which reports are stored: a tree, each record with a tag by which readers find it and skip
// what they do not know. All numbers are big-endian.
//
//   header    2 bytes   15-14 length size (0, 1, 2, 4 bytes) | 13 version follows | 12 texts have counts | 11
//   masked |
//                       10 tag follows | 9-0 tag
//   tag       2 bytes   of 0x400 and above
//   version   2 bytes   left out when it is the stream's default
//   length    by its size: the bytes of the value
//   value     fields in the order of their owner, and records
//
//   compact   1 byte below 0x80 | 2 bytes with the top bit set        (long: 2 below 0x8000 | 4); negative
//   ones are 0 text      [count, 4 bytes, with the 0] UTF-8, 0                   no text: count 0 | nothing
//
// The value of a masked record is XORed with the low bytes of the tags of all masked records around it and
// its own.
#pragma once
#include <optional>

#include "framework/error.h"
#include "framework/file.h"
#include "platform/base/types.h"

namespace vr {

class QMDocBase;

enum : uint16_t { OlderFormat = 0x701, CurrentFormat = 0x801 };

class QMTSLVStream : public QMObject {
 public:
  static constexpr uint16_t kEndOfContents = 101;  // the usual stop tag

  QMTSLVStream(QMFileBase*, uint16_t defaultVersion, uint16_t saveFormat = CurrentFormat);
  ~QMTSLVStream() override;           // without Flush, errors of what is not written yet are lost
  ErrorCode AttachFile(QMFileBase*);  // flushes first; null: none any more
  ErrorCode TakeFile(std::unique_ptr<QMFileBase>);  // the same; the file ends with the stream
  ErrorCode Flush();                                // also puts the file where the stream stands
  ErrorCode Rewind();

  QMDocBase* document = nullptr;  // gives loaders the definition and its names
  const uint16_t DefaultVersion;
  uint16_t SaveFormat;  // who writes records asks for it
  bool PrefixStrings = false, ForceVersion = false, MaskRecords = false, AllowShortLengths = true;

  // ---- Writing. After an error the owner drops the file.
  ErrorCode BeginRecord(uint16_t tag, uint16_t version, int lengthSize);  // 0: a record without a value
  ErrorCode EndRecord();  // error::notSupported when the value does not fit the length

  ErrorCode WriteByte(uint8_t v) { return put(v); }
  ErrorCode WriteWord(uint16_t v) { return put(v); }
  ErrorCode WriteShort(int16_t v) { return put(uint16_t(v)); }
  ErrorCode WriteDWord(uint32_t v) { return put(v); }
  ErrorCode WriteLong(int32_t v) { return put(uint32_t(v)); }
  ErrorCode WriteDouble(double);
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
  ErrorCode WriteBool(int v) { return WriteCompactShort(int16_t(v)); }  // also enumerations
  ErrorCode WriteCompactPoint(Point);
  ErrorCode WriteCompactSize(Size);
  ErrorCode WriteCompactRect(const Rect&);
  ErrorCode WriteBytes(const void*, size_t count);
  // A font's character set does not matter any more but for symbols (2), whose characters lie at U+F020 to
  // U+F0FF.
  ErrorCode WriteStringInCharset(std::string_view, uint8_t charset = 1);
  ErrorCode WriteStringOrNull(const std::string*, uint8_t charset = 1);

  // ---- Reading. Past the end of the record: error::readPastEndOfRecord.
  ErrorCode ReadRecordHeader(uint16_t& tag, uint16_t& version, uint32_t& length);  // enters the record
  // Enters the next record with the tag, and skips others. version: the newest that the caller knows, then
  // the record's; a newer one answers error::unsupportedVersion. At the stop tag, which stays unread, and at
  // the end of the record around: error::recordNotFound.
  ErrorCode FindRecord(uint16_t tag, uint16_t& version, uint16_t stopTag, uint32_t& length);
  ErrorCode EndReadRecord();  // skips what is unread
  uint32_t BytesLeftInRecord() const;
  ErrorCode SkipBytes(uint32_t);

  ErrorCode ReadByte(uint8_t& v) { return take(v); }
  ErrorCode ReadWord(uint16_t& v) { return take(v); }
  ErrorCode ReadShort(int16_t& v) { return takeSigned<uint16_t>(v); }
  ErrorCode ReadDWord(uint32_t& v) { return take(v); }
  ErrorCode ReadLong(int32_t& v) { return takeSigned<uint32_t>(v); }
  ErrorCode ReadDouble(double&);
  ErrorCode ReadCompactWord(uint16_t&);      // also what WriteCompactShort and WriteBool wrote
  ErrorCode ReadCompactWordValue(int32_t&);  // the same into a wider place
  ErrorCode ReadCompactLong(int32_t&);
  ErrorCode ReadCompactPoint(Point&);
  ErrorCode ReadCompactSize(Size&);
  ErrorCode ReadCompactRect(Rect&);
  ErrorCode ReadBytes(void*, size_t count);
  ErrorCode ReadString(std::string&);  // no text reads as an empty one
  ErrorCode ReadOptionalString(std::optional<std::string>&);

 private:
  struct Frame {
    uint64_t start;  // of the value
    uint32_t length;
    uint8_t lengthSize, mask;
    bool prefixStrings;
  };
  template <class T>
  ErrorCode put(T v) {
    uint8_t bytes[sizeof v];
    for (size_t i = sizeof v; i--; v = T(v >> 4 >> 4)) bytes[i] = uint8_t(v);
    return WriteBytes(bytes, sizeof bytes);
  }
  template <class T>
  ErrorCode take(T& v) {
    uint8_t bytes[sizeof v];
    if (auto e = ReadBytes(bytes, sizeof bytes)) return e;
    v = 0;
    for (uint8_t b : bytes) v = T(v << 4 << 4 | b);
    return 0;
  }
  template <class U, class T>
  ErrorCode takeSigned(T& v) {
    U u;
    if (auto e = take(u)) return e;
    v = T(u);
    return 0;
  }

  std::unique_ptr<QMFileBase> own_;
  QMFileBase* file_;
  std::vector<Frame> writing_, reading_;
  uint8_t mask_ = 0;
  bool stringsHaveCounts_ = false;  // of the record that was entered or left last
};

}  // namespace vr
