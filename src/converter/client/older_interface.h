// What the host's toolkit lets every application carry besides the functions of host.h: the older menu
// and message interface, and entries that this application refuses with a line of output.
#pragma once

#include <initializer_list>

// ---- Answer the host's status, ZEM_TK_GENERAL_ERROR when it lacks the function

int zemmenu_create(const char* name, void* data);
int zemmenu_expand(const char* name, void* data);

// A message file, a key and what its text takes, at most 12 things; for the second one at most 13, the
// buffer first.
int zemmsg_print(std::initializer_list<const void*> arguments);
int zemmsg_sprint(std::initializer_list<const void*> arguments);

// ---- Refused

int zemdev_main();
int zemdev_start_zemhost();
void zemdev_set_interrupt_func();
void ZemToolkitMain();
int ZemHostStart();
void ZemEventProcess();
