// A language module for tests that has none of the functions.
