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
  void CopyDefaultInto(RDFieldFormat&, FieldType) const;
  void StoreDefault(const RDFieldFormat&, FieldType);
  static void ApplyDefaultsForValueType(const RDFieldFormat& source, RDFieldFormat& target, FieldType);
  void ApplySystemDefaults(RDFieldFormat&, FieldType) const;
  const RDFieldFormat& GetSystemFormat() const { return system_; }  // with the short date
  const RDFieldFormat& GetSystemLongDateFormat() const { return systemLongDate_; }

  void Refresh();
  void Load();
  void Save() const;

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

}  // namespace vr
