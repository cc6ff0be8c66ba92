// What a VARIANT argument may hold, plain or by reference. A method tests first; reading another type answers
// 0 or an empty value. allowMissing: an argument that was left out will do too.
#pragma once
#include "framework/array.h"
#include "framework/date.h"
#include "platform/com/variant.h"

namespace vr {

bool IsVariantInteger(const VARIANT&, bool allowMissing = false);  // 16 or 32 bits
bool IsVariantNumber(const VARIANT&, bool allowMissing = false);   // also a double
bool IsVariantDate(const VARIANT&, bool allowMissing = false);
bool IsVariantString(const VARIANT&, bool allowMissing = false);
bool IsVariantBool(const VARIANT&, bool allowMissing = false);
bool IsVariantDispatch(const VARIANT&, bool allowMissing = false);
bool IsVariantUnknown(const VARIANT&, bool allowMissing = false);
bool IsVariantArray(const VARIANT&, bool allowMissing = false);  // of integers or VARIANTs
bool IsVariantObjectArray(const VARIANT&, bool allowMissing = false);

int32_t VariantToLong(const VARIANT&);
int16_t VariantToShort(const VARIANT&);  // the low 16 bits
double VariantToDouble(const VARIANT&);
std::string VariantToString(const VARIANT&);
bool VariantToBool(const VARIANT&);
IDispatch* VariantToDispatch(const VARIANT&);  // without a reference
IUnknown* VariantToUnknown(const VARIANT&);
DateTime VariantToDateTime(const VARIANT&);  // a time without a date has day 0

Variant DateToVariant(int32_t day);  // empty for kNoDate
Variant TimeToVariant(int32_t seconds);
Variant DateTimeToVariant(int32_t day,
                          int32_t seconds);  // a missing half is left out; day 0 is a missing one

// One dimension, from its lowest index on. DISP_E_TYPEMISMATCH: an item is no integer; those before it are
// there.
HRESULT VariantToSafeArray(const VARIANT&, QMArray<int32_t>&);
HRESULT VariantToWordArray(const VARIANT&, QMWordArray&);
HRESULT MakeSafeArray(const QMArray<int32_t>&, VARIANT*);  // an empty list gives VT_EMPTY

}  // namespace vr
