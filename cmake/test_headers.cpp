// An empty program, with which the precompiled header of all test programs is built.
int main() {}
