// A page has none.
