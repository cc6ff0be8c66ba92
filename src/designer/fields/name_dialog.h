// Asks for the name of a formula, parameter, running total or SQL expression.
#pragma once
#include <optional>
#include <string>

namespace vr {

class CWnd;
class RDFieldManager;
enum class FieldKind : int16_t;

// The new name of a field, or with a current name its next one; nothing when the user has cancelled. No other
// field of this kind has the name yet, whatever its letter case. It neither begins nor ends with a blank. The
// caller makes or renames the field.
std::optional<std::string> askForFieldName(CWnd* parent, const RDFieldManager&, FieldKind,
                                           std::string currentName = {});

}  // namespace vr
