// What a VARIANT argument may hold, plain or by reference. A method tests first; reading another type answers
// 0 or an empty value. With `allowMissing`, an argument that was left out will do too.
#pragma once
#include "framework/base/array.h"
#include "framework/base/date.h"
#include "platform/com/variant.h"

namespace vr {

bool IsVariantInteger(const VARIANT&, bool allowMissing = false);  // 16 or 32 bits
bool IsVariantNumber(const VARIANT&, bool allowMissing = false);   // also a double
bool IsVariantDate(const VARIANT&, bool allowMissing = false);
bool IsVariantString(const VARIANT&, bool allowMissing = false);
bool IsVariantBool(const VARIANT&, bool allowMissing = false);
bool IsVariantDispatch(const VARIANT&, bool allowMissing = false);
bool IsVariantUnknown(const VARIANT&, bool allowMissing = false);
bool IsVariantArray(const VARIANT&, bool allowMissing = false);  // An array of integers or of VARIANTs.
bool IsVariantObjectArray(const VARIANT&, bool allowMissing = false);

int32_t VariantToLong(const VARIANT&);
int16_t VariantToShort(const VARIANT&);  // the low 16 bits
double VariantToDouble(const VARIANT&);
std::string VariantToString(const VARIANT&);
bool VariantToBool(const VARIANT&);
IDispatch* VariantToDispatch(const VARIANT&);  // Adds no reference.
IUnknown* VariantToUnknown(const VARIANT&);
DateTime VariantToDateTime(const VARIANT&);  // a time without a date has day 0

// A missing half is left out, and day 0 is a missing one. Empty when nothing is left, or no DATE can hold it.
Variant DateToVariant(int32_t day);
Variant TimeToVariant(int32_t seconds);
Variant DateTimeToVariant(int32_t day, int32_t seconds);

// Reads an array of one dimension, from its lowest index on. Answers E_INVALIDARG if it is no such array, and
// DISP_E_TYPEMISMATCH at an item that is no integer; those before it are in the list. A script's variable
// that is empty gives an empty list; for 32 bits so does every one without an array.
HRESULT VariantToSafeArray(const VARIANT&, QMArray<int32_t>&);
HRESULT VariantToWordArray(const VARIANT&, QMWordArray&);
HRESULT MakeSafeArray(const QMArray<int32_t>&, VARIANT*);  // an empty list gives VT_EMPTY

}  // namespace vr
