// Whether a number has a currency symbol, and of which kind, for a check box and two radio buttons.
#pragma once
#include "report/fields/field_definition.h"
#include "report/formats/field_format.h"

namespace vr {

// The name of a group stands alone. There is no column at whose edge its symbol could be fixed.
inline bool mayFixSymbol(const RDFieldDefinition* shown) {
  return !shown || !shown->IsGroupNameField();
}
inline void floatSymbol(RDNumericFieldFormat& format) {
  if (format->currencySymbolType == vrCSTFixedSymbol) format.edit().currencySymbolType = vrCSTFloatingSymbol;
}

struct CurrencySymbolChoice {
  enum Kind : int32_t { Fixed, Floating };
  bool isShown = false;
  Kind kind = Fixed;

  // The kind stays chosen while there is no symbol.
  void Take(VRCurrencySymbolType type, const RDFieldDefinition* shown) {
    isShown = type != vrCSTNoSymbol;
    if (type == vrCSTFixedSymbol) kind = Fixed;
    if (type == vrCSTFloatingSymbol || !mayFixSymbol(shown)) kind = Floating;
  }
  VRCurrencySymbolType GetType() const {
    return isShown ? VRCurrencySymbolType(kind + int32_t(vrCSTFixedSymbol)) : vrCSTNoSymbol;
  }
};

}  // namespace vr
