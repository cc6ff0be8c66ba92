/*
 * Checks how connect texts are taken apart and rebuilt, without opening a connection. Single keys
 * are looked up first, then whole texts are split into data source, user, password and database,
 * and at last texts are turned into the two forms for the data-shape provider. Each case is a row
 * with a text and the result expected of it.
 */
#include "database/access/registry/connection_text.h"

using namespace vr;

TEST_CASE("A value is found in a connection text") {
  // A key is matched whole and in any letter case, so "Password Hint" does not answer for
  // "password". A key without "=" counts as missing, whereas "DSN=" has an empty value.
  const struct {
    const char *key, *text, *value;
  } cases[] = {
      {"user id", "A=1;USER ID=Ann;B=2", "Ann"},
      {"password", "Password Hint=pet;Password=Rex", "Rex"},
      {"db", "DBQ=file", "none"},
      {"uid", "A=1; UID=Ann", "none"},
      {"provider", "Data Provider=Inner;Provider=Outer", "Outer"},
      {"dsn", "Properties=\"DSN=Shop\"", "Shop"},
      {"dsn", "DSN= \"Shop\";", " \"Shop\""},
      {"dsn", "DSN;A=1", "none"},
      {"dsn", "DSN=", ""},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.text));
    // The word "none" stands in for a missing value, which keeps it apart from an empty one.
    CHECK(DBFindConnectValue(c.key, c.text).value_or(DBConnectValue{"none"}).value == c.value);
  }
}

TEST_CASE("Each part of a log-on has keys in an order") {
  // "User ID" wins over "uid" although it comes later, and the empty Database gives way to DB. A
  // source that is not named reads as "unknown".
  const DBConnectParts parts = DBParseOleDbConnectString("uid=b;User ID=a;pwd=p;Database=;DB=shop");
  CHECK(parts.userId == "a");
  CHECK(parts.password == "p");
  CHECK(parts.database == "shop");
  CHECK(parts.source == "unknown");
}

TEST_CASE("A log-on is read as people write it") {
  // Quotes or braces protect a semicolon, and a doubled closing mark stands for one: {a;b}}c}
  // gives a;b}c. Braces without a semicolon inside stay part of the password, and a quote that is
  // never closed ends at the next semicolon.
  const struct {
    const char *text, *source, *userId, *password;
  } cases[] = {
      {"DSN=Shop; UID=Ann; PWD=Rex;", "Shop", "Ann", "Rex"},
      {"Data Source = Shop ; User ID = Ann ; Password = Rex", "Shop", "Ann", "Rex"},
      {"DSN=Shop;UID=Ann;PWD={a;b};A=1", "Shop", "Ann", "a;b"},
      {"DSN=Shop;Password=\"a;b\";UID=Ann", "Shop", "Ann", "a;b"},
      {"DSN=Shop;Password=\"a\"\"b;c\";UID=Ann", "Shop", "Ann", "a\"b;c"},
      {"DSN=Shop; UID=Ann; PWD='a;b''c'", "Shop", "Ann", "a;b'c"},
      {"DSN=Shop; UID=Ann; PWD={a;b}}c}", "Shop", "Ann", "a;b}c"},
      {"DSN=Shop;PWD={Rex};UID=Ann", "Shop", "Ann", "{Rex}"},
      {"DSN=Shop;PWD='Rex;UID=Ann", "Shop", "Ann", "'Rex"},
      {"Properties=\"DSN=Shop;UID=Ann;PWD=Rex\"", "Shop", "Ann", "Rex"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.text));
    const DBConnectParts parts = DBParseOleDbConnectString(c.text);
    CHECK(parts.source == c.source);
    CHECK(parts.userId == c.userId);
    CHECK(parts.password == c.password);
  }
}

TEST_CASE("A connection is described, or passed through the data-shape provider") {
  // In the first case the shape provider goes to the front and the former provider P becomes the
  // data provider. The descriptor leaves out A=1 and spells DSN as "data source". A text that
  // names the shape provider already keeps its own version of it.
  const struct {
    const char *text, *descriptor, *shaped;
  } cases[] = {
      {"A=1;Provider=P;DSN=S", "provider=msdatashape;data source=S;data provider=P",
       "Provider=MSDataShape;A=1;Data Provider=P;DSN=S"},
      {"Driver=D;Server=H", "provider=msdatashape;driver=D;server=H",
       "Provider=MSDataShape;Driver=D;Server=H"},
      {"Provider=MSDataShape.1;Data Provider=P", "provider=msdatashape;data provider=P",
       "Provider=MSDataShape.1;Data Provider=P"},
  };
  for (const auto& c : cases) {
    CHECK(DBBuildOleDbConnectString(c.text, DBConnectForm::Descriptor).source == c.descriptor);
    CHECK(DBBuildOleDbConnectString(c.text, DBConnectForm::Shaped).text == c.shaped);
  }
}
