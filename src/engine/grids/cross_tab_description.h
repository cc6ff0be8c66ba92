// A cross-tab as values. Experts and the style gallery edit the working form; undoable commands keep the
// stored form, which holds no live fields, so that it survives whatever happens to the report.
#pragma once
#include <string>
#include <vector>

#include "engine/grids/object/grid_options.h"
#include "engine/grids/object/object_format.h"
#include "report/objects/group_options.h"

namespace vr {

class RDSection;

struct CrossTabSettings {
  GridOptions options;
  CrossTabOptions crossTab;
  bool showCellMargins = true;
  PerAxis<Color> grandTotalColour{kNoColour, kNoColour};  // [Axis::Columns]: of the grand-total column
  GridFormats formats;
  bool operator==(const CrossTabSettings&) const = default;
};

// ---- The stored form
struct CrossTabGroupDescription {
  std::string options;  // as RDGroupOptions::CopyToMemory writes them
  Color colour = kNoColour;
  std::string alias;
  bool operator==(const CrossTabGroupDescription&) const = default;

  ErrorCode StoreOptions(const RDGroupOptions&);
  std::unique_ptr<RDGroupOptions> Load(RDSection&) const;  // null if they cannot be read
};

struct VCrossTabSummarizedField;

struct CrossTabSummarizedField {
  std::string bytes;  // described field, operation, parameter, flag [, second described field]
  bool operator==(const CrossTabSummarizedField&) const = default;

  ErrorCode Store(const VCrossTabSummarizedField&);
  ErrorCode Load(RDSection&, VCrossTabSummarizedField&) const;
};

struct CrossTabDescription : CrossTabSettings {
  PerAxis<std::vector<CrossTabGroupDescription>> groups;  // outermost first, without the grand totals
  std::vector<CrossTabSummarizedField> summaries;
  bool operator==(const CrossTabDescription&) const = default;
};

// ---- The working form
struct VCrossTabGroupDescription {
  RDGroupOptions options;
  Color colour = kNoColour;
  std::string alias;
};

struct VCrossTabSummarizedField {
  VCrossTabSummarizedField() = default;
  VCrossTabSummarizedField(RDFieldDefinition* field, VRSummaryType operation, uint16_t parameter = 0,
                           RDFieldDefinition* second = nullptr)
      : field(nullptr, field), operation(operation), parameter(parameter), secondField(nullptr, second) {}
  VCrossTabSummarizedField(const VCrossTabSummarizedField& other)
      : VCrossTabSummarizedField(other.field.get(), other.operation, other.parameter,
                                 other.secondField.get()) {}
  VCrossTabSummarizedField(VCrossTabSummarizedField&&) = default;
  VCrossTabSummarizedField& operator=(VCrossTabSummarizedField other) {
    field.Set(other.field.get());
    operation = other.operation;
    parameter = other.parameter;
    secondField.Set(other.secondField.get());
    return *this;
  }

  FieldReference field;
  VRSummaryType operation = vrSTSum;
  uint16_t parameter = 0;      // the N or P of some operations
  FieldReference secondField;  // of correlation, covariance and weighted average
};

struct VCrossTabDescription : CrossTabSettings {
  PerAxis<std::vector<VCrossTabGroupDescription>> groups;
  std::vector<VCrossTabSummarizedField> summaries;

  // Replaces the target, which is unchanged after an error.
  ErrorCode ApplyTo(CrossTabDescription&) const;
};

}  // namespace vr
