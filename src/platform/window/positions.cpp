#include "platform/window/positions.h"

#include <QString>

#include "platform/window/internal.h"

namespace vr {

// How many characters a unit adds for the program. The toolkit's "\n" is its "\r\n", and the second half of a
// surrogate pair adds nothing.
static int charactersAt(const QString& t, int unit) {
  return t[unit] == u'\n' ? 2 : t[unit].isLowSurrogate() ? 0 : 1;
}
int toToolkit(const QString& t, int characters) {
  int units = 0, size = int(t.size());
  if (characters < 0) return size;
  while (units < size && characters > 0) characters -= charactersAt(t, units++);
  while (units < size && t[units].isLowSurrogate()) ++units;
  return units;
}
int fromToolkit(const QString& t, int units) {
  int characters = 0;
  for (int i = 0; i < std::min(units, int(t.size())); ++i) characters += charactersAt(t, i);
  return characters;
}
std::string withLineEnds(const QString& t) {
  return fromQt(QString(t).replace(u'\n', QStringLiteral("\r\n")));
}
QString withoutLineEnds(std::string_view t) {
  return qt(t).replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
}

}  // namespace vr
