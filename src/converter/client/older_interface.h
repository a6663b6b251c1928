// Older functions that the host's toolkit expects in every application: an earlier interface for
// menus and messages, and entry points that this application doesn't support.
#pragma once

#include <initializer_list>

// ---- Return the host's status, or ZEM_TK_GENERAL_ERROR if the host lacks the function

int zemmenu_create(const char* name, void* data);
int zemmenu_expand(const char* name, void* data);

// zemmsg_print prints a message to the screen. Its arguments are the message file, the key of the
// message and the values for its text, at most 12 altogether. zemmsg_sprint writes the message into
// a buffer, which is an additional first argument. Both return the result of the host's function.
int zemmsg_print(std::initializer_list<const void*> arguments);
int zemmsg_sprint(std::initializer_list<const void*> arguments);

// ---- Not supported: each prints a message

int zemdev_main();
int zemdev_start_zemhost();
void zemdev_set_interrupt_func();
void ZemToolkitMain();
int ZemHostStart();
void ZemEventProcess();
