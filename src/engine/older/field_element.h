// The records of a field or a plain text that stands in a line of an older report. Lengths are twips.
//
//   0x1006   place and format    80 bytes; an older form of 64 has single characters in place of the texts,
//                                and says nothing of the lines of a text
//   0x1017   border              22 bytes; it may be missing
#pragma once
#include <optional>
#include <string>

#include "framework/files/tlv_file.h"
#include "report/formats/border.h"
#include "report/formats/field_format.h"

namespace vr::older {

enum class TextLines : uint16_t { Default, Single, Multiple };

struct FieldElement {
  uint16_t left = 0, width = 0;
  bool suppressIfDuplicated = false, suppress = false, useSystemDefaults = false;
  int32_t alignment = 0;  // as object formats have it
  struct Amount {
    bool suppressIfZero, thousandsSeparators, useLeadingZero, useOneSymbolPerPage;
    VRNegativeType negativeType;
    uint8_t decimalPlaces;
    VRRoundingType rounding;
    VRCurrencySymbolType symbolType;
    bool symbolOnlyForCurrency;
    bool symbolLeading, symbolInsideNegative;
    std::string thousandSymbol, decimalSymbol, currencySymbol;
  } amount{};
  VRBooleanOutputType booleanType{};
  struct Date {
    VRDateOrder order;
    VRDayType day;
    VRMonthType month;
    VRYearType year;
    std::string firstSeparator, secondSeparator;
  } date{};
  struct Time {
    VRTimeBase base;
    VRHourType hour;
    VRMinuteType minute;
    VRSecondType second;
  } time{};
  TextLines lines = TextLines::Default;
  uint16_t mostLines = 0;  // 0: no limit

  // Sets all that the element says of a value's format. Where it asks for the system's formats, they win.
  void ApplyTo(RDFieldFormat&, FieldType) const;
};

// In files from before version 2.0 a rounding that is missing follows from the decimal places.
ErrorCode readFieldElement(QMTLVFile&, uint16_t tag, bool beforeVersion2, FieldElement&);

struct ElementBorder {
  VRLineStyle left{}, right{}, top{}, bottom{};
  bool tightHorizontal = false, dropShadow = false;
  Color colour{}, backColour = kNoColour;

  int32_t GetLeftWidth() const;  // the room that it takes beside the element
  int32_t GetRightWidth() const;
  void ApplyTo(RDAdornmentTypeInstance&) const;
};

// Reads the border of an element. Without such a record nothing is read, and there is no border.
ErrorCode readElementBorder(QMTLVFile&, bool beforeVersion2, std::optional<ElementBorder>&);

}  // namespace vr::older
