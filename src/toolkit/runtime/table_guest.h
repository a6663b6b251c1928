// Functions of a module with its own copy of the toolkit, which table_test.cpp calls.
#pragma once

struct TableGuest {
  static constexpr int kReplaced = 7;
  int (*access)(const char* name, int mode);
  void (*replaceAccess)();
};
