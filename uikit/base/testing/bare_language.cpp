// A language module for tests that exports no functions at all.
