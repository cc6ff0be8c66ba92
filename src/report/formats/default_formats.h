// The formats that a field gets when nothing else is said: from the regional settings, then from the user's
// saved choices. One object serves all reports and threads; it is changed only while no report is formatted.
#pragma once
#include <array>

#include "report/formats/field_format.h"
#include "values/default_format.h"

namespace vr {

enum class MeasurementSystem : int32_t { Inches = 2, Centimetres = 3 };

class RDDefaultFieldFormats {
 public:
  static RDDefaultFieldFormats& GetInstance();  // made on first use, also after ReleaseInstance
  static void SaveIfCreated();
  static void ReleaseInstance();

  const RDFieldFormat* GetFormatForValueType(FieldType) const;  // null for types that have no format
  // Types without a format get the values of a new one.
  const RDFieldFormatInstance& GetValues(FieldType) const;
  // Gives a format what the default has for values of the type, and its common options.
  void CopyDefaultInto(RDFieldFormat&, FieldType) const;
  void StoreDefault(const RDFieldFormat&, FieldType);  // The format becomes the user's choice for the type.
  // Copies only the parts of a format that values of the type need. Whole numbers get no decimals.
  static void ApplyDefaultsForValueType(const RDFieldFormat& source, RDFieldFormat& target, FieldType);
  // Lets the format follow the region from now on. The parts that do so lose their formulas.
  void ApplySystemDefaults(RDFieldFormat&, FieldType) const;
  const RDFieldFormat& GetSystemFormat() const { return system_; }  // with the short date
  const RDFieldFormat& GetSystemLongDateFormat() const { return systemLongDate_; }

  void Refresh();     // The defaults that follow the region take what it has.
  void Load();        // Reads the user's choices from the registry.
  void Save() const;  // Writes those that this program has changed.

  MeasurementSystem measurementSystem = MeasurementSystem::Inches;
  std::string thousandsSeparator, decimalSeparator, listSeparator;

 private:
  enum Kind : size_t { Number, WholeNumber, Currency, Boolean, DateTime, Date, Time, Text, None };
  static Kind kindOf(FieldType);
  RDDefaultFieldFormats();
  void readRegionalSettings();
  void applySystemAmount(RDNumericFieldFormat&, FieldType) const;
  void publishValues();

  std::array<RDFieldFormat, None> formats_;
  std::array<RDFieldFormat, None> loaded_;  // as they were when this program began
  // Copies of the formats' values, for reading without a look-up.
  std::array<RDFieldFormatInstance, None + 1> values_;
  RDFieldFormat system_, systemLongDate_;
};

// A number that has no currency symbol yet gets that of the system's currency, and also its place, unless
// another one was chosen.
void ShowCurrencySymbol(RDNumericFieldFormatInstance&, VRCurrencySymbolType);

}  // namespace vr
