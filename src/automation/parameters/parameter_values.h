// Values that a client puts together for parameters. It passes them when it adds a stored procedure as a
// table, or with a viewer's request:
//
//   infos { info { name, values { value, value } }, info ... }
//
// Clients create these objects by themselves. They belong to no report and check nothing. Positions count
// from 0.
#pragma once
#include "automation/served/collection.h"
#include "model/enums.h"
#include "platform/com/class_factory.h"
#include "served/IParameterValue.h"
#include "served/IParameterValueInfo.h"
#include "served/IParameterValueInfos.h"
#include "served/IParameterValues.h"

namespace vr {

class CMParameterValue : public Faces<CMParameterValue, ServedWrapper, IParameterValue> {
 public:
  const Variant& StartValue() const { return start_; }
  Status SetStartValue(const VARIANT& value) { return keep(value, start_); }
  const Variant& EndValue() const { return end_; }
  Status SetEndValue(const VARIANT& value) { return keep(value, end_); }
  bool RangeValue() const { return isRange_; }
  void SetRangeValue(bool isRange) { isRange_ = isRange; }
  VRRangeInfo rangeInfo() const { return info_; }
  void SetRangeInfo(VRRangeInfo info) { info_ = info; }

 private:
  // Script hosts pass a reference to their variable, which may be gone when the value is asked for.
  static Status keep(const VARIANT& given, Variant& place) {
    Variant value;
    if (auto h = VariantCopyInd(&value, &given); failed(h)) return h;
    place = std::move(value);
    return {};
  }

  Variant start_, end_;
  bool isRange_ = false;
  VRRangeInfo info_ = vrRangeNotIncludeUpperLowerBound;
  ModuleLock inUse_;
};

class CMParameterValueInfo : public Faces<CMParameterValueInfo, ServedWrapper, IParameterValueInfo> {
 public:
  ComPtr<IParameterValues> ParameterValues() const { return values_; }
  void SetParameterValues(IParameterValues* values) { values_ = ComPtr<IParameterValues>(values); }
  const std::string& parameterName() const { return name_; }
  void SetParameterName(std::string name) { name_ = std::move(name); }

 private:
  std::string name_;
  ComPtr<IParameterValues> values_;
  ModuleLock inUse_;
};

template <class Self, class List, class Element>
class ElementList : public Collection<Self, List, 0> {
 public:
  int32_t Count() const { return int32_t(elements_.size()); }
  Result<ComPtr<Element>> Item(int32_t index) const {
    if (index < 0 || index >= Count()) return DISP_E_BADINDEX;
    return elements_[size_t(index)];
  }
  Status Add(Element* element) {
    if (!element) return E_POINTER;
    elements_.emplace_back(element);
    return {};
  }
  Status Delete(int32_t index) {
    if (index < 0 || index >= Count()) return DISP_E_BADINDEX;
    elements_.erase(elements_.begin() + index);
    return {};
  }

 private:
  std::vector<ComPtr<Element>> elements_;
  ModuleLock inUse_;
};
class CMParameterValues : public ElementList<CMParameterValues, IParameterValues, IParameterValue> {};
class CMParameterValueInfos
    : public ElementList<CMParameterValueInfos, IParameterValueInfos, IParameterValueInfo> {};

// A parameter's values as plain lists. What an object fails to give is left out.
struct GivenParameter {
  std::string name;
  std::vector<ComPtr<IParameterValue>> values;
};
std::vector<GivenParameter> GivenParameters(IParameterValueInfos&);

}  // namespace vr
