// Data management: servers and workspaces.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemServerUnregister, (const char16_t*, alias))
ZEM_FUNCTION(ZemCurrentWorkspaceExport, (int, kind), (void*, objects), (const char16_t*, directory))

#endif
