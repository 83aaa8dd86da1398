/** In place of the client's texts */
export const catalogue = { ru: { auth: { brand: 'Парливо' } }, en: {}, be: {} }
