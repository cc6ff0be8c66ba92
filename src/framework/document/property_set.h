// Typed properties in a stream, as structured storage keeps them. All numbers are little-endian; offsets of
// sections count from the set's start, those of properties from their section's.
//
//   set        FFFE (2) format (2) system (4) class (16) sections (4), for each: format id (16) offset (4)
//   section    size (4) properties (4), for each: id (4) offset (4)
//   property   type (4) value, filled with 0 to a multiple of 4
//   value      by its type: a fixed number of bytes | count (4) bytes | for vectors: count (4) values
//   names      property 0, without type and filling: count (4), for each: id (4) bytes (4) name, 0;
//              the first, with the id 0, is the section's own
//
// Texts are bytes in the code page that property 1 names. What other programs stored in a type that we do not
// know is written back as it was; what is cut short is left out.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "framework/base/object.h"
#include "platform/com/basics.h"

namespace vr {

struct IStream;
inline constexpr uint32_t VT_VECTOR = 0x1000;

struct QMProperty {
  uint32_t id = 0, type = 0;
  std::string value;  // as it is stored, with its count where the type has one
};

class QMPropertySection {
 public:
  static constexpr uint32_t kNames = 0, kCodePage = 1;  // ids

  explicit QMPropertySection(const GUID& formatId) : formatId(formatId) {}
  // A new id goes behind all others. Answers false if the type is unknown, or the value is not of it.
  bool Set(uint32_t id, uint32_t type, std::string storedValue);
  bool SetNumber(uint32_t id, uint32_t type, uint64_t);
  bool SetBlock(uint32_t id, uint32_t type, std::string_view);  // VT_BLOB, VT_CF
  // VT_LPSTR. When the code page lacks a character, the whole section changes to UTF-8.
  void SetText(uint32_t id, std::string_view);
  const QMProperty* Get(uint32_t id) const;  // null: there is none, or it has no value
  std::string GetText(uint32_t id) const;    // empty when there is none
  std::optional<uint64_t> GetNumber(uint32_t id) const;
  std::optional<std::string> GetBlock(uint32_t id) const;
  void Remove(uint32_t id);
  void RemoveAll() { properties.clear(); }
  bool SetName(uint32_t id, std::string_view);  // Answers false if the name is taken, in any letter case.
  uint32_t GetCodePage() const;

  GUID formatId;
  std::vector<QMProperty> properties;  // once it has been written, one without a value stands for the names
  std::map<std::string, uint32_t> names;  // in small letters
  std::string name;                       // the section's own

 private:
  void makeRoomFor(std::string_view text);
};

class QMPropertySet : public QMObject {
 public:
  QMPropertySection* FindSection(const GUID& formatId);
  QMPropertySection& GetSection(const GUID& formatId);  // made when it is missing
  void RemoveAll() { sections.clear(); }
  bool WriteToStream(IStream&);  // After false, the current error tells why.
  // Reads from the stream's position. A failure answers false and leaves the set empty.
  bool ReadFromStream(IStream&);

  uint16_t byteOrder = 0xFFFE, formatVersion = 0;
  uint32_t osVersion = 0x20005;  // the kind of system that readers expect, and a version of it
  GUID classId;
  std::vector<std::unique_ptr<QMPropertySection>> sections;

 private:
  bool read(std::string_view bytes);
};

}  // namespace vr
