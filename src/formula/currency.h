#pragma once

namespace vr {

struct RDNumericFieldFormatInstance;

// A host whose report may have a currency of its own derives from this class too: ToText and & write amounts
// in it, wherever the report is read.
class FLCurrencyHost {
 public:
  virtual const RDNumericFieldFormatInstance* GetCurrencyFormat() = 0;  // null: that of the reader's region

 protected:
  ~FLCurrencyHost() = default;
};

}  // namespace vr
