// Typed properties in a stream, as structured storage keeps them. All numbers are little-endian; offsets of
// sections count from the set's start, those of properties from their section's.
//
//   set        FFFE (2) format (2) system (4) class (16) sections (4), for each: format id (16) offset (4)
//   section    size (4) properties (4), for each: id (4) offset (4)
//   property   type (4) value, filled with 0 to a multiple of 4
//   names      property 0: count (4), for each: id (4) bytes (4) name, 0
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "framework/object.h"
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
  explicit QMPropertySection(const GUID& formatId) : formatId(formatId) {}
  void SetText(uint32_t id, std::string_view);  // VT_LPSTR; a new id goes behind all others
  void SetNumber(uint32_t id, uint32_t type, uint64_t);
  void SetBlock(uint32_t id, uint32_t type, std::string_view);  // VT_BLOB, VT_CF
  std::string GetText(uint32_t id) const;                       // empty when there is none
  std::optional<uint64_t> GetNumber(uint32_t id) const;
  std::optional<std::string> GetBlock(uint32_t id) const;
  void Remove(uint32_t id);
  void RemoveAll() { properties.clear(); }
  bool SetName(uint32_t id, std::string_view);  // false: the name is taken, in any letter case

  GUID formatId;
  std::vector<QMProperty> properties;
  std::map<std::string, uint32_t> names;  // in small letters
  std::string name;                       // the section's own
};

class QMPropertySet : public QMObject {
 public:
  QMPropertySection* FindSection(const GUID& formatId);
  QMPropertySection& GetSection(const GUID& formatId);  // made when it is missing
  bool WriteToStream(IStream&) const;
  bool ReadFromStream(IStream&);  // false leaves the set empty

  GUID classId;
  std::vector<std::unique_ptr<QMPropertySection>> sections;
};

}  // namespace vr
