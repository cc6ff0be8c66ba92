// A library that tests load by name.
extern "C" int twice(int value) {
  return 2 * value;
}
