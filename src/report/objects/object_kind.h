// What all objects of one kind answer alike. Each kind's file holds its row.
#pragma once
#include <cstdint>
#include <memory>

namespace vr {

class RDReportObject;
struct Type;

enum class ObjectTrait : uint32_t {
  Field = 1 << 0,
  BlobField = 1 << 1,
  Text = 1 << 2,
  Line = 1 << 3,
  Box = 1 << 4,
  Ole = 1 << 5,
  Subreport = 1 << 6,
  CrossTab = 1 << 7,
  OlapGrid = 1 << 8,
  OlapGridSectionHeading = 1 << 9,
  Chart = 1 << 10,
  Map = 1 << 11,
  InCrossTab = 1 << 12,
  CanCopy = 1 << 13,
};
constexpr ObjectTrait operator|(ObjectTrait a, ObjectTrait b) {
  return ObjectTrait(uint32_t(a) | uint32_t(b));
}

struct ObjectKind {
  uint16_t kind;        // numbers the default names; not the object model's enumeration
  uint16_t kindClass;   // on the clipboard
  uint16_t exportKind;  // the tag in formatted pages
  uint16_t recordTag, endTag;
  uint8_t lengthSize;      // bytes of the length in the record's header
  uint32_t name, toolTip;  // ids of texts; 0: none
  const Type* coclass;     // model/library.h
  ObjectTrait traits;
  std::unique_ptr<RDReportObject> (*make)();  // Makes an empty object, to be filled by reading.

  constexpr bool hasAny(ObjectTrait wanted) const { return uint32_t(traits) & uint32_t(wanted); }
};

template <class T>
std::unique_ptr<RDReportObject> makeObject() {
  return std::make_unique<T>();
}

extern const ObjectKind kFieldObjectKind, kFieldInCrossTabKind, kTextObjectKind, kTextInCrossTabKind,
    kLineObjectKind, kBoxObjectKind, kBlobFieldObjectKind, kOleObjectKind, kSubreportObjectKind;

}  // namespace vr
