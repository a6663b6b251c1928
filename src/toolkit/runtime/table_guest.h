// What table_test.cpp asks of a module that carries the toolkit.
#pragma once

struct TableGuest {
  static constexpr int kReplaced = 7;
  int (*access)(const char* name, int mode);
  void (*replaceAccess)();
};
