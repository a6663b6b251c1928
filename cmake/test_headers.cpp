// Stands for the precompiled headers that all test programs share.
int main() {}
